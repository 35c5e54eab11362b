import { useRef } from "react"

/**
 * Gives the drawn lines keys that they keep while others come and go above them. A new line then costs one row, not
 * all the rows behind it.
 */
export function useLineKeys(lines: readonly string[], first: number, lineCount: number): readonly number[] {
  const drawn = useRef({ lines: [] as readonly string[], first, lineCount, keys: [] as readonly number[] })
  const nextKey = useRef(0)
  const last = drawn.current
  if (last.lines === lines) return last.keys

  let changed = Math.max(first, last.first)
  while (lines[changed - first] !== undefined && lines[changed - first] === last.lines[changed - last.first])
    changed++
  const added = lineCount - last.lineCount
  const keys = lines.map((_, index) => {
    const line = first + index
    const former = line < changed ? line : line - added
    const isNew = line >= changed && former < changed
    return (isNew ? undefined : last.keys[former - last.first]) ?? nextKey.current++
  })
  drawn.current = { lines, first, lineCount, keys }
  return keys
}
