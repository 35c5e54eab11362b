import { useState } from "react"
import { lastSegment } from "../../core/iriNames.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { ModalFrame } from "../../ui/ModalFrame.tsx"
import type { ConflictResolutions, PublishConflict, PublishConflictAction } from "../model/drafts/saving.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

const actions: readonly (readonly [action: PublishConflictAction, text: string, chosen: string])[] = [
  ["KEEP_TARGET", "Keep Theirs", "Keeping theirs"],
  ["KEEP_SOURCE", "Keep Mine", "Keeping mine"],
  ["MERGE", "Keep Both", "Keeping both"],
]

/** Settles what the draft and the shared ontology say differently, entity by entity. */
export const publishConflicts: ScreenDialog<{
  readonly title: string
  readonly message: string
  readonly conflicts: readonly PublishConflict[]
}> = {
  Dialog({ request: { title, message, conflicts }, onClose }) {
    const handleSave = useEditorScreen(model => model.handleSave)
    const [resolutions, setResolutions] = useState<ConflictResolutions>({})
    const resolved = conflicts.filter(({ entityIRI }) => resolutions[entityIRI]).length
    const open = conflicts.length - resolved
    const publish = (options: Parameters<typeof handleSave>[0]) => {
      onClose()
      void handleSave(options)
    }
    return (
      <ModalFrame
        title={title}
        subtitle={message}
        width="large"
        onClose={onClose}
        footer={
          <>
            <Button look="danger" onClick={() => publish({ force: true })}>
              Overwrite (force publish)
            </Button>
            <span className="flex-1 text-right text-muted tabular-nums">
              {conflicts.length > 0 && `${resolved}/${conflicts.length} resolved`}
            </span>
            <Button onClick={onClose}>Cancel</Button>
            <Button
              look="primary"
              disabled={open > 0}
              onClick={() => publish({ merge: true, ...(resolved > 0 && { resolutions }) })}
            >
              {open > 0 ? `Resolve ${open} more…` : "Apply & Publish"}
            </Button>
          </>
        }
      >
        {conflicts.length === 0 && (
          <p className="text-muted">No per-entity conflicts detected. You can merge or force publish.</p>
        )}
        {conflicts.map(conflict => (
          <ConflictCard
            key={conflict.entityIRI}
            conflict={conflict}
            chosen={resolutions[conflict.entityIRI]}
            onChoose={action => setResolutions({ ...resolutions, [conflict.entityIRI]: action })}
          />
        ))}
      </ModalFrame>
    )
  },
}

function ConflictCard({
  conflict: { entityIRI, entityLabel, changedBy, mainAxioms, yourAxioms },
  chosen,
  onChoose,
}: {
  readonly conflict: PublishConflict
  readonly chosen: PublishConflictAction | undefined
  readonly onChoose: (action: PublishConflictAction) => void
}) {
  const name = entityLabel || lastSegment(entityIRI) || entityIRI
  return (
    <section aria-label={name} className="rounded border border-line">
      <header className="flex items-center gap-2 border-b border-line px-3 py-1.5">
        <h3 title={entityIRI} className="truncate font-medium">
          {name}
        </h3>
        {changedBy && <span className="text-sm text-muted">changed by {changedBy}</span>}
        {chosen && (
          <Badge tone="success" className="ml-auto">
            {actions.find(([action]) => action === chosen)?.[2]}
          </Badge>
        )}
      </header>
      <div className="grid grid-cols-2 divide-x divide-line">
        {[
          ["Public (theirs)", mainAxioms],
          ["Your draft", yourAxioms],
        ].map(([heading, axioms]) => (
          <div key={heading} className="min-w-0 px-3 py-2">
            <h4 className="text-sm text-muted">{heading}</h4>
            <pre className="font-mono text-sm wrap-break-word whitespace-pre-wrap">
              {axioms || "No axioms"}
            </pre>
          </div>
        ))}
      </div>
      <footer className="flex items-center gap-2 border-t border-line px-3 py-1.5">
        <span className="text-sm text-muted">Use:</span>
        {actions.map(([action, text]) => (
          <Button
            key={action}
            size="small"
            aria-pressed={chosen === action}
            look={chosen === action ? "primary" : "secondary"}
            onClick={() => onChoose(action)}
          >
            {text}
          </Button>
        ))}
      </footer>
    </section>
  )
}
