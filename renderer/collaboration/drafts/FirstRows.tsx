import { type ReactNode, useState } from "react"
import { TextButton } from "../../ui/TextButton.tsx"

const rowsAtOnce = 200

/** The first rows of a list, and more on request: a draft may hold a whole merged ontology. */
export function FirstRows<Row>({
  rows,
  isAlwaysShown = () => false,
  children,
}: {
  readonly rows: readonly Row[]
  readonly isAlwaysShown?: (row: Row) => boolean
  readonly children: (row: Row, index: number) => ReactNode
}) {
  const [limit, setLimit] = useState(rowsAtOnce)
  const shown = rows.flatMap((row, index) => (index < limit || isAlwaysShown(row) ? [{ row, index }] : []))
  const left = rows.length - shown.length
  return (
    <>
      {shown.map(({ row, index }) => children(row, index))}
      {left > 0 && (
        <p className="px-2 py-1 text-sm text-muted">
          {left.toLocaleString()} more are not listed yet.{" "}
          <TextButton onClick={() => setLimit(limit + rowsAtOnce)}>Show more</TextButton>
        </p>
      )}
    </>
  )
}
