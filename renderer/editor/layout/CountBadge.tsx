import { Spinner } from "../../ui/Spinner.tsx"

/** A slot that keeps its width while the count is on its way. */
export function CountBadge({ loading, count }: { readonly loading?: boolean; readonly count?: number }) {
  return (
    <span className="inline-flex min-w-6 justify-center text-xs text-muted tabular-nums">
      {loading ? (
        <span className="animate-appear-late">
          <Spinner size={11} />
        </span>
      ) : (
        <span role="img" aria-label={`${count ?? 0} items`}>
          {(count ?? 0).toLocaleString()}
        </span>
      )}
    </span>
  )
}
