import { PaneError } from '../kit/error-boundary.tsx'

export function MailError({ onRetry }: { readonly onRetry: () => void }) {
  return <PaneError message="This email could not be shown." onRetry={onRetry} />
}
