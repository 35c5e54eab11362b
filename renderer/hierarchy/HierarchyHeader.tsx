/*
 * Draws the top of the panel: the heading, the switch between hierarchy views, the command buttons
 * and the display settings. It keeps no state; what is pressed or disabled follows from the
 * context and the display mode, and each press goes out through a callback. The command buttons
 * pass the same context to onRun that decided their labels and whether they are enabled.
 */
import { Ellipsis, Fingerprint, Settings2, Tag, TriangleAlert } from "lucide-react"
import type { HierarchyDisplayMode } from "../core/preferencesService.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import type { HierarchyViewMode } from "../ontology/HierarchyNode.ts"
import { classNames } from "../ui/classNames.ts"
import { commandName, commandTooltip } from "../ui/command.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { Tooltip } from "../ui/Tooltip.tsx"
import {
  addCommands,
  deleteEntity,
  type HierarchyCommand,
  type HierarchyContext,
  hierarchyViews,
} from "./hierarchyCommands.ts"

interface HierarchyHeaderProps {
  /** The shown kind and view, and the selected entity. */
  readonly context: HierarchyContext
  readonly displayMode: HierarchyDisplayMode
  /**
   * Shown as a warning beside the view switch, and only in the inferred view. The text serves as
   * both the tooltip and the accessible name.
   */
  readonly inferenceGap: string | undefined
  /**
   * Keeps the command buttons enabled even where a command would not apply, so that a press
   * reaches onRun and can be answered.
   */
  readonly isViewOnly: boolean
  /**
   * The view buttons are drawn even without this callback; pressing them then does nothing. A
   * missing onOpenPreferences or onOpenMenu, in contrast, leaves its button out.
   */
  readonly onViewModeChange: ((mode: HierarchyViewMode) => void) | undefined
  readonly onDisplayModeChange: ((mode: HierarchyDisplayMode) => void) | undefined
  readonly onRun: (command: HierarchyCommand, context: HierarchyContext) => void
  readonly onOpenPreferences: (() => void) | undefined
  /** Opens the menu of the selected row; given where rows have one. */
  readonly onOpenMenu: ((at: { readonly x: number; readonly y: number }) => void) | undefined
}

export function HierarchyHeader(props: HierarchyHeaderProps) {
  const { context, displayMode, isViewOnly } = props
  const { kind, viewMode } = context
  const look = entityKindLooks[kind]
  // Every mode other than "id" counts as showing labels. The toggle therefore goes from "id" to
  // "label" and from anything else to "id".
  const showsIds = displayMode === "id"
  // The reasoner's view is for looking. Whoever edits there by key sees the outcome in the asserted one.
  const commands = [
    ...(viewMode === "inferred" && kind !== "Individuals" ? [] : addCommands[kind]),
    deleteEntity,
  ]
  // Disables the delete button in the inferred view for classes, object properties and data
  // properties. Together with the list above this gives three cases there: classes have no add
  // buttons and a disabled delete, annotation properties have no add buttons but can be deleted,
  // and individuals keep both.
  const keepsEntities = viewMode === "inferred" && kind !== "Individuals" && kind !== "AnnotationProperties"
  return (
    // In the order of their use. For the eye the display's buttons share the heading's line, so that long headings fit.
    <div className="grid grid-cols-[minmax(0,1fr)_auto_auto] items-center gap-y-1 px-2 pt-2">
      <h2 className="col-span-2 truncate pl-1 font-semibold">{look.label} hierarchy</h2>
      <div
        role="group"
        aria-label="Hierarchy view"
        className="col-span-2 col-start-2 row-start-2 flex gap-0.5 justify-self-end rounded bg-hover p-0.5"
      >
        {hierarchyViews.map(({ mode, title, key }) => (
          <Tooltip key={mode} text={`${title} hierarchy (${key.toLowerCase()})`}>
            <button
              type="button"
              aria-pressed={viewMode === mode}
              onClick={() => props.onViewModeChange?.(mode)}
              className={classNames(
                "h-[18px] rounded-sm px-1.5 text-xs",
                viewMode === mode ? "bg-raised font-medium text-ink" : "text-muted hover:text-ink",
              )}
            >
              {title}
            </button>
          </Tooltip>
        ))}
        {viewMode === "inferred" && props.inferenceGap && (
          <Tooltip text={props.inferenceGap}>
            <button type="button" aria-label={props.inferenceGap} className="px-1 text-warning">
              <TriangleAlert size={12} />
            </button>
          </Tooltip>
        )}
      </div>
      <div
        role="toolbar"
        aria-label={`${look.label} actions`}
        className="col-start-1 row-start-2 flex items-center"
      >
        {commands.map(command => (
          <IconButton
            key={commandName(command, context)}
            label={commandName(command, context)}
            tooltip={commandTooltip(command, context)}
            icon={<command.icon size={15} />}
            danger={command === deleteEntity}
            // Who may only look is told so instead.
            disabled={
              !isViewOnly &&
              (command.isEnabled?.(context) === false || (command === deleteEntity && keepsEntities))
            }
            onClick={() => props.onRun(command, context)}
          />
        ))}
        {props.onOpenMenu && (
          <IconButton
            label="More actions"
            tooltip="More actions for the selected entity (right click)"
            icon={<Ellipsis size={15} />}
            aria-haspopup="menu"
            disabled={context.entity === null}
            onClick={({ currentTarget }) => {
              // The rectangle is measured against the viewport, as are the mouse coordinates that
              // a right click passes on, so both ways of opening the menu share one kind of
              // position. Here it is the button's lower left corner.
              const { left: x, bottom: y } = currentTarget.getBoundingClientRect()
              props.onOpenMenu?.({ x, y })
            }}
          />
        )}
      </div>
      <div className="col-start-3 row-start-1 -my-0.5 flex">
        <IconButton
          label="Toggle label / ID display"
          tooltip={showsIds ? "Showing IDs — click to show labels" : "Showing labels — click to show IDs"}
          icon={showsIds ? <Fingerprint size={15} /> : <Tag size={15} />}
          onClick={() => props.onDisplayModeChange?.(showsIds ? "label" : "id")}
        />
        {props.onOpenPreferences && (
          <IconButton
            label="Entity creation preferences"
            icon={<Settings2 size={15} />}
            onClick={props.onOpenPreferences}
          />
        )}
      </div>
    </div>
  )
}
