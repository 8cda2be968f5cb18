import { LoaderCircle } from 'lucide-react'

/** Shows that work goes on. The words beside it say which. */
export function Spinner({ size = 15, className = '' }: { readonly size?: number; readonly className?: string }) {
  return <LoaderCircle aria-hidden size={size} className={`shrink-0 animate-spin ${className}`} />
}
