import { CornerDownRight, Fingerprint, Plus, Settings2, Tag, Trash2 } from "lucide-react"
import type { ReactNode } from "react"
import type { HierarchyDisplayMode } from "../editing/preferencesService.ts"
import type { EntityKind } from "../entities/entityItem.ts"
import { entityKindLooks } from "../entities/entityKinds.ts"
import { classNames } from "../ui/classNames.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { Tooltip } from "../ui/Tooltip.tsx"
import type { HierarchyViewMode } from "./HierarchyNode.ts"

export type AddMode = "sibling" | "subclass" | "individual"

interface HierarchyHeaderProps {
  readonly kind: EntityKind
  readonly viewMode: HierarchyViewMode
  readonly displayMode: HierarchyDisplayMode
  readonly selectedLabel: string | undefined
  readonly isViewOnly: boolean
  readonly onViewModeChange: ((mode: HierarchyViewMode) => void) | undefined
  readonly onDisplayModeChange: ((mode: HierarchyDisplayMode) => void) | undefined
  readonly onAdd: (mode: AddMode) => void
  readonly onDelete: () => void
  readonly onOpenPreferences: (() => void) | undefined
}

export function HierarchyHeader(props: HierarchyHeaderProps) {
  const { kind, viewMode, displayMode, selectedLabel, isViewOnly } = props
  const look = entityKindLooks[kind]
  const showsIds = displayMode === "id"
  const cannotDelete =
    !isViewOnly &&
    (selectedLabel === undefined ||
      (viewMode === "inferred" && kind !== "Individuals" && kind !== "AnnotationProperties"))
  return (
    <div className="flex flex-col gap-1.5 px-2 pt-2">
      <div className="flex h-6 items-center gap-2">
        <h2 className="min-w-0 flex-1 truncate pl-1 font-semibold">{look.label} hierarchy</h2>
        <div role="group" aria-label="Hierarchy view" className="flex gap-0.5 rounded bg-hover p-0.5">
          {(["asserted", "inferred"] as const).map(mode => (
            <Tooltip key={mode} text={`${titleOf(mode)} hierarchy (${mode.charAt(0)})`}>
              <button
                type="button"
                aria-pressed={viewMode === mode}
                onClick={() => props.onViewModeChange?.(mode)}
                className={classNames(
                  "h-[18px] rounded-sm px-1.5 text-xs",
                  viewMode === mode ? "bg-raised font-medium text-ink" : "text-muted hover:text-ink",
                )}
              >
                {titleOf(mode)}
              </button>
            </Tooltip>
          ))}
        </div>
      </div>
      <div className="flex items-center" role="toolbar" aria-label={`${look.label} actions`}>
        {addButtons(kind, viewMode, selectedLabel).map(button => (
          <IconButton
            key={button.mode}
            label={button.name}
            tooltip={button.tooltip}
            icon={button.icon}
            onClick={() => props.onAdd(button.mode)}
          />
        ))}
        <IconButton
          label="Delete selected entity"
          icon={<Trash2 size={15} />}
          danger
          disabled={cannotDelete}
          onClick={props.onDelete}
        />
        <span className="flex-1" />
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

function titleOf(mode: HierarchyViewMode): string {
  return mode === "asserted" ? "Asserted" : "Inferred"
}

interface AddButton {
  readonly mode: AddMode
  readonly name: string
  readonly tooltip: string
  readonly icon: ReactNode
}

const siblingIcon = <Plus size={16} />
const childIcon = <CornerDownRight size={15} />

const trees = {
  Classes: {
    what: "class",
    child: "Add subclass",
    childTooltip: "Add subclass (Ctrl+E)",
    siblingShortcut: " (Ctrl+Shift+E)",
    topName: "Add top-level class",
    topTooltip: "Add class at top level (under owl:Thing)",
  },
  ObjectProperties: {
    what: "property",
    child: "Add sub property",
    childTooltip: "Add sub property",
    siblingShortcut: "",
    topName: "Add top-level object property",
    topTooltip: "Add property at top level (under owl:topObjectProperty)",
  },
  DataProperties: {
    what: "property",
    child: "Add sub property",
    childTooltip: "Add sub property",
    siblingShortcut: "",
    topName: "Add top-level data property",
    topTooltip: "Add property at top level (under owl:topDataProperty)",
  },
  AnnotationProperties: {
    what: "annotation property",
    child: "Add sub annotation property",
    childTooltip: "Add sub annotation property",
    siblingShortcut: "",
    topName: "Add top-level annotation property",
    topTooltip: "Add annotation property at top level",
  },
}

/** The ways to add an entity beside or below the selected one. */
export function addButtons(
  kind: EntityKind,
  viewMode: HierarchyViewMode,
  selectedLabel: string | undefined,
): readonly AddButton[] {
  if (kind === "Individuals") {
    return [{ mode: "individual", name: "Add individual", tooltip: "Add individual", icon: siblingIcon }]
  }
  if (viewMode === "inferred") return []
  if (kind === "Datatypes") {
    return [{ mode: "subclass", name: "Add datatype", tooltip: "Add datatype", icon: siblingIcon }]
  }
  const texts = trees[kind]
  const sibling =
    selectedLabel === undefined
      ? { name: texts.topName, tooltip: texts.topTooltip }
      : {
          name: `Add sibling ${texts.what}`,
          tooltip: `Add sibling ${texts.what} to "${selectedLabel}"${texts.siblingShortcut}`,
        }
  return [
    { mode: "sibling", ...sibling, icon: siblingIcon },
    { mode: "subclass", name: texts.child, tooltip: texts.childTooltip, icon: childIcon },
  ]
}
