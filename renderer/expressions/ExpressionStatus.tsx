/*
 * Shows below an expression field whether its text is valid, faulty or still being checked. Each
 * change of the text starts a timer, and when it runs out the server is asked about all
 * expressions at once. The result is stored with the text it belongs to, and rendering compares
 * the two to tell a current result from an old one.
 */
import { CircleAlert, CircleCheck } from "lucide-react"
import { useEffect, useState } from "react"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { classNames } from "../ui/classNames.ts"
import { Spinner } from "../ui/Spinner.tsx"
import { ExpressionFault, expressionBlocks, readExpressions } from "./expressionBlocks.ts"

/**
 * In milliseconds, counted from the last change.
 */
const checkPause = 400

/** What the server says to the last text that it was asked about. */
interface Check {
  readonly text: string
  /**
   * Null when the server understood every expression.
   */
  readonly fault: string | null
  /** How much of the text stands before it. */
  readonly faultAt: number
}

/** Tells whether the expressions are right while somebody types them. */
export function ExpressionStatus({
  copy,
  text,
  choosingFrom,
}: {
  readonly copy: OntologyCopy
  readonly text: string
  /** Where a word begins that is still being chosen, so that nothing is wrong with it yet. */
  readonly choosingFrom?: number | undefined
}) {
  const [check, setCheck] = useState<Check | null>(null)
  const count = expressionBlocks(text).length

  useEffect(() => {
    const blocks = expressionBlocks(text)
    // Without an expression nothing is sent, and the old result is dropped.
    if (blocks.length === 0) return setCheck(null)
    let isOver = false
    const timer = setTimeout(async () => {
      const found = await readExpressions(copy, blocks, "Invalid Manchester expression").then(
        () => ({ fault: null, faultAt: 0 }),
        error => ({
          fault: (error instanceof Error && error.message) || "Validation failed",
          faultAt: error instanceof ExpressionFault ? text.indexOf(error.expression) + error.position : 0,
        }),
      )
      // Clearing the timer cannot stop a request already sent, so a late answer for an older text
      // is discarded here.
      if (!isOver) setCheck({ text, ...found })
    }, checkPause)
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [copy, text])

  const isChecked = check?.text === text
  // A fault whose position is infinite, where something is merely missing, also counts as
  // unfinished while a word is being chosen.
  const isUnfinished = choosingFrom !== undefined && check?.fault != null && check.faultAt >= choosingFrom
  // An earlier fault stays visible until the next check replaces it, whereas success shows only
  // for the current text.
  const fault = isUnfinished ? null : check?.fault
  const several = count > 1 ? `${count} expressions` : ""
  return (
    <div
      role="status"
      className={classNames(
        "flex min-h-5 items-start gap-1.5 text-sm",
        fault ? "text-error" : isChecked ? "text-success" : "text-faint",
      )}
    >
      {count === 0 || isUnfinished ? null : fault ? (
        <>
          <CircleAlert size={13} aria-hidden className="mt-0.5 shrink-0" />
          <span className="min-w-0 wrap-break-word">{fault}</span>
        </>
      ) : isChecked ? (
        <>
          <CircleCheck size={13} aria-hidden className="mt-0.5 shrink-0" />
          Valid {several || "Manchester expression"}
        </>
      ) : (
        <>
          <Spinner size={13} className="mt-0.5 shrink-0" />
          Validating {several}…
        </>
      )}
    </div>
  )
}
