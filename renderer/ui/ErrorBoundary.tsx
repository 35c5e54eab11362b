/*
 * Catches what its children throw while React draws them and shows an error page in their place.
 * React first calls `getDerivedStateFromError`, which switches to that page, and then
 * `componentDidCatch`, which adds the component stack and tells the parent. "Try Again" resets the
 * state, so that the children are drawn anew. Errors in event handlers or in asynchronous code do
 * not come here, as with any React error boundary.
 */
import { TriangleAlert } from "lucide-react"
import { Component, type ErrorInfo, type ReactNode } from "react"
import { Button } from "./Button.tsx"
import { FullPage } from "./FullPage.tsx"

interface Failure {
  /**
   * Kept apart from `error`, since code can throw anything, even null.
   */
  readonly hasError: boolean
  readonly error: unknown
  readonly errorInfo: ErrorInfo | null
}

const noFailure: Failure = { hasError: false, error: null, errorInfo: null }

interface ErrorBoundaryProps {
  readonly children: ReactNode
  /** Told of the failure, which is then not shown. */
  readonly onFailure?: () => void
}

/** Keeps the page usable when a part of it fails while it is drawn. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, Failure> {
  override readonly state = noFailure

  static getDerivedStateFromError(error: unknown): Failure {
    // The component stack is not known yet at this point; null also clears that of an earlier
    // failure.
    return { hasError: true, error, errorInfo: null }
  }

  override componentDidCatch(error: unknown, errorInfo: ErrorInfo): void {
    console.error("[ErrorBoundary] Caught error:", error, errorInfo)
    // `setState` merges, so `hasError` and `error` stay as they were.
    this.setState({ errorInfo })
    this.props.onFailure?.()
  }

  override render(): ReactNode {
    const { hasError, error, errorInfo } = this.state
    if (!hasError) return this.props.children
    // Without the page there is no "Try Again" either: the boundary stays empty until the parent
    // takes it away or gives it another key.
    if (this.props.onFailure) return null
    // A thrown value that is no `Error` reads "Unknown error", too. The stack loses the
    // indentation of its lines: "    at Screen" becomes "at Screen".
    return (
      <FullPage icon={<TriangleAlert size={28} className="text-error" />} title="Something went wrong">
        <p className="text-muted">The application encountered an error.</p>
        <Details title="Error Details:">
          {(error instanceof Error && error.message) || "Unknown error"}
        </Details>
        {errorInfo && (
          <Details title="Stack Trace:">{errorInfo.componentStack?.trim().replace(/^\s+/gm, "")}</Details>
        )}
        <div className="flex gap-2">
          <Button look="primary" onClick={() => window.location.reload()}>
            Reload Page
          </Button>
          <Button onClick={() => this.setState(noFailure)}>Try Again</Button>
        </div>
      </FullPage>
    )
  }
}

function Details({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section className="w-full rounded border border-line bg-sunken px-3 py-2 text-left">
      <h2 className="text-sm font-medium text-muted">{title}</h2>
      <pre className="max-h-48 overflow-auto font-mono text-sm whitespace-pre-wrap wrap-anywhere">
        {children}
      </pre>
    </section>
  )
}
