import type { ProviderKind } from '../../shared/providers.ts'

/** Names a provider's group of accounts among what is unfolded in the sidebar. */
export function accountGroupKey(provider: ProviderKind): string {
  return `group:${provider}`
}
