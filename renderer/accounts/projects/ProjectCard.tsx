/*
 * Draws one project as a grid card or a list row from the same markup, with class names making the
 * difference. The name button stretches an invisible layer over the whole card, so a click beside
 * the name still opens the project, while the actions menu lies above that layer and keeps its own
 * clicks. The button also carries the data-open mark by which arrow-key navigation finds it.
 * Restriction and management rights together decide which menu entries appear.
 */
import { ChevronRight, Ellipsis, Folder, FolderLock, Pencil, Settings, Trash2 } from "lucide-react"
import { memo } from "react"
import { countOf } from "../../core/countOf.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { localDate } from "../../core/localDate.ts"
import { classNames } from "../../ui/classNames.ts"
import { MenuDivider, MenuItem } from "../../ui/Menu.tsx"
import { MenuButton } from "../../ui/MenuButton.tsx"
import type { ProjectRecord } from "./projects.ts"

/**
 * The callbacks get the project or its id as an argument, so one set of functions can serve a
 * whole list. Passing the same functions on each render lets memo skip cards whose project has not
 * changed.
 */
export interface ProjectCardActions {
  /**
   * Also called for a restricted project: its button is marked aria-disabled, which keeps it
   * focusable and does not hold back clicks, so the receiver has to expect such an id.
   */
  readonly onOpen: (projectId: string, name: string) => void
  readonly onSettings: (project: ProjectRecord) => void
  readonly onRename: (projectId: string, name: string) => void
  readonly onDelete: (project: ProjectRecord) => void
}

interface ProjectCardProps extends ProjectCardActions {
  readonly project: ProjectRecord
  readonly view: "grid" | "list"
  /**
   * Governs Rename and Delete. Settings does not depend on it but on the project not being
   * restricted.
   */
  readonly canManage: boolean
}

/** One project. The whole card opens it; only its name is the button, so that it reads as one. */
export const ProjectCard = memo(function ProjectCard({
  project,
  view,
  canManage,
  onOpen,
  onSettings,
  onRename,
  onDelete,
}: ProjectCardProps) {
  // The flag is optional in the record; a project without it counts as one that can be opened.
  const { projectId, name, isPrivateRestricted = false } = project
  // A row has a fixed height of h-11 and cuts the description to one line; a card has h-32 and
  // allows two.
  const isRow = view === "list"
  const Icon = isPrivateRestricted ? FolderLock : Folder
  return (
    <div
      role="listitem"
      title={
        isPrivateRestricted ? "Private project — you can rename or delete but cannot open it" : undefined
      }
      className={classNames(
        "group relative flex rounded-lg border border-line bg-surface",
        isRow ? "mb-1.5 h-11 items-center gap-3 pr-2 pl-3" : "h-32 flex-col gap-1.5 p-3",
        isPrivateRestricted
          ? "cursor-not-allowed opacity-60"
          : "hover:border-line-strong has-[[data-open]:active]:bg-hover has-[[data-open]:focus-visible]:outline-2 has-[[data-open]:focus-visible]:outline-accent",
      )}
    >
      <div className={classNames("flex min-w-0 items-center gap-2.5", isRow ? "w-2/5 max-sm:w-3/5" : "pr-7")}>
        <span
          className={classNames(
            "flex size-7 shrink-0 items-center justify-center rounded",
            isPrivateRestricted ? "bg-hover text-faint" : "bg-accent-tint text-accent",
          )}
        >
          <Icon size={16} aria-hidden />
        </span>
        <button
          type="button"
          data-open
          aria-disabled={isPrivateRestricted}
          onClick={() => onOpen(projectId, name)}
          className="min-w-0 truncate text-left font-semibold outline-none after:absolute after:inset-0 after:rounded-lg"
          title={name}
        >
          {name}
        </button>
        {isPrivateRestricted && <span className="shrink-0 text-sm text-faint">(private)</span>}
      </div>
      <p
        className={classNames(
          "min-w-0 text-sm wrap-break-word",
          project.description ? "text-muted" : "text-faint",
          isRow ? "flex-1 truncate" : "line-clamp-2",
        )}
      >
        {project.description || "No description"}
      </p>
      <p
        className={classNames(
          "text-sm whitespace-nowrap text-faint tabular-nums",
          isRow ? "max-sm:hidden" : "mt-auto",
        )}
      >
        {projectFacts(project)}
      </p>
      <MenuButton
        label={`Actions for ${name}`}
        icon={<Ellipsis size={16} />}
        className={classNames("z-10 cursor-default", isRow ? "relative" : "absolute top-3 right-2")}
      >
        {!isPrivateRestricted && (
          <MenuItem icon={<Settings size={14} />} onClick={() => onSettings(project)}>
            Project Settings
          </MenuItem>
        )}
        {canManage && (
          <>
            <MenuItem icon={<Pencil size={14} />} onClick={() => onRename(projectId, name)}>
              Rename
            </MenuItem>
            <MenuDivider />
            <MenuItem danger icon={<Trash2 size={14} />} onClick={() => onDelete(project)}>
              Delete Project
            </MenuItem>
          </>
        )}
      </MenuButton>
      {isRow && (
        <ChevronRight
          size={16}
          aria-hidden
          className={classNames("shrink-0 text-faint", isPrivateRestricted && "invisible")}
        />
      )}
    </div>
  )
})

function projectFacts({ memberCount, fileCount, updatedAt }: ProjectRecord): string {
  // On the desktop the first entry is false, and filter drops it; otherwise join would print the
  // word "false". With 3 members and 2 files, the web page thus shows three parts with two dots
  // between them, the desktop app two parts with one dot.
  return [!isDesktopApp() && countOf(memberCount, "member"), countOf(fileCount, "file"), localDate(updatedAt)]
    .filter(Boolean)
    .join(" · ")
}
