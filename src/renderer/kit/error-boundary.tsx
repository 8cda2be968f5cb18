import { TriangleAlert } from 'lucide-react'
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { secondaryButton } from './styles.ts'

interface ErrorBoundaryProps {
  readonly fallback: (retry: () => void) => ReactNode
  /** A change of it shows the children again. */
  readonly resetKey?: unknown
  readonly children: ReactNode
}

interface ErrorBoundaryState {
  readonly failed: boolean
  readonly resetKey: unknown
}

/** Keeps a part that fails to draw from taking the window with it. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { failed: false, resetKey: this.props.resetKey }

  static getDerivedStateFromError(): Partial<ErrorBoundaryState> {
    return { failed: true }
  }

  static getDerivedStateFromProps(
    { resetKey }: ErrorBoundaryProps,
    state: ErrorBoundaryState
  ): ErrorBoundaryState | null {
    return Object.is(resetKey, state.resetKey) ? null : { failed: false, resetKey }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error('[ui] a part of the window failed to render:', error, componentStack)
  }

  override render(): ReactNode {
    return this.state.failed ? this.props.fallback(() => this.setState({ failed: false })) : this.props.children
  }
}

interface PaneErrorProps {
  readonly message: string
  readonly onRetry: () => void
  readonly retryLabel?: string
}

export function PaneError({ message, onRetry, retryLabel = 'Try again' }: PaneErrorProps) {
  return (
    <div role="alert" className="grid size-full place-content-center justify-items-center gap-4 p-6 text-center">
      <span className="grid size-12 place-items-center rounded-full bg-danger-soft text-danger">
        <TriangleAlert aria-hidden size={22} />
      </span>
      <p className="max-w-80">{message}</p>
      <button type="button" onClick={onRetry} className={secondaryButton}>
        {retryLabel}
      </button>
    </div>
  )
}
