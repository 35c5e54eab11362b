/*
 * Shows a collapsible account of the tool calls and token use behind an answer. The closed line
 * gives the number of tool calls and the summed usage, and opening it lists the usage of each turn
 * and then each call with its arguments and a shortened result. All wording of numbers, arguments
 * and results comes from the helpers in usageTexts.
 */
import { ChevronRight } from "lucide-react"
import { useState } from "react"
import type { ProviderCallUsage } from "../../../protocol/routes/assistant.ts"
import { classNames } from "../../ui/classNames.ts"
import type { ContextUseRecord } from "../agentLoop.ts"
import { formatTokenUsage, previewToolResult, summarizeToolArgs, sumTokenUsage } from "./usageTexts.ts"

/** What an answer rests on, and what it took. */
export function UsagePanel({
  events,
  usage,
}: {
  /**
   * Failed calls are listed as well, told apart by their error colours.
   */
  readonly events: readonly ContextUseRecord[]
  /**
   * One record for each turn, numbered from 1 in the order given.
   */
  readonly usage: readonly ProviderCallUsage[]
}) {
  // Stands before the early return because React needs the same hooks in every render.
  const [isOpen, setIsOpen] = useState(false)
  // Either list alone is enough for the panel. Without events the line begins with "Usage", and
  // without usage it is just "Context used (2)", for example.
  if (events.length === 0 && usage.length === 0) return null
  return (
    <div className="min-w-0 text-sm text-muted">
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex max-w-full items-center gap-1 text-left hover:text-ink"
        onClick={() => setIsOpen(!isOpen)}
      >
        <ChevronRight size={13} aria-hidden className={classNames("shrink-0", isOpen && "rotate-90")} />
        <span className="min-w-0 truncate">
          {events.length > 0 ? `Context used (${events.length})` : "Usage"}
          {usage.length > 0 && ` · ${formatTokenUsage(sumTokenUsage(usage))}`}
        </span>
      </button>
      {isOpen && (
        <div className="mt-1 flex flex-col gap-2">
          {usage.length > 0 && (
            <section className="rounded border border-line px-2 py-1">
              <h4 className="font-medium">Usage per turn</h4>
              <ol>
                {usage.map((record, index) => (
                  <li key={index}>{`Turn ${index + 1}: ${formatTokenUsage(record)}`}</li>
                ))}
              </ol>
            </section>
          )}
          {events.map(({ tool, args, result, isError }, index) => (
            <section
              key={index}
              className={classNames(
                "rounded border px-2 py-1",
                isError ? "border-error/40 bg-error/8" : "border-line",
              )}
            >
              <h4 className="font-semibold text-ink">{tool}</h4>
              <p className="truncate font-mono">{summarizeToolArgs(tool, args)}</p>
              <pre className="mt-1 max-h-60 overflow-auto font-mono text-xs whitespace-pre-wrap wrap-anywhere">
                {previewToolResult(result)}
              </pre>
            </section>
          ))}
        </div>
      )}
    </div>
  )
}
