/*
 * Shows the projects that match the search, as cards or as rows, or an empty state when there are
 * none. The search text and the view belong to the parent: they come in as props and go back
 * through `onSearch` and `onView`. A deferred copy of the search text drives the filter, and the
 * count, the list and the choice of empty state all follow from that one filtered result.
 */
import { FolderPlus, Plus, SearchX } from "lucide-react"
import { useDeferredValue, useMemo } from "react"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { EmptyState } from "../ui/EmptyState.tsx"
import { moveBetweenCards } from "./moveBetweenCards.ts"
import { ProjectCard, type ProjectCardActions } from "./ProjectCard.tsx"
import { filterProjects, type ProjectRecord } from "./projects.ts"
import { SearchAndView, type ViewMode } from "./SearchAndView.tsx"

interface ProjectListProps {
  readonly projects: readonly ProjectRecord[]
  readonly search: string
  readonly onSearch: (search: string) => void
  readonly view: ViewMode
  readonly onView: (view: ViewMode) => void
  readonly canCreateProjects: boolean
  /**
   * Asked once per project at each drawing. The card receives the resulting boolean and not this
   * function, so a new function here does not by itself change a card's props.
   */
  readonly canManageProjectRow: (project: ProjectRecord) => boolean
  readonly onCreateProject: () => void
  /** Stable functions, so that typing in the search field draws no card again. */
  readonly cardActions: ProjectCardActions
}

export function ProjectList({
  projects,
  search,
  onSearch,
  view,
  onView,
  canCreateProjects,
  canManageProjectRow,
  onCreateProject,
  cardActions,
}: ProjectListProps) {
  // The field shows `search` at once, while the list may lag behind on the earlier `query`. Fast
  // typing therefore does not wait for the cards to be drawn.
  const query = useDeferredValue(search)
  // The same array is kept until the projects or the deferred text change, so the urgent drawing
  // after a keystroke filters nothing again.
  const shown = useMemo(() => filterProjects(projects, query), [projects, query])
  // `isSearch` looks at `query` and not at `search`, because `shown` was made from `query`. If the
  // user has just cleared a search without matches, the old message stays until the list has
  // caught up, instead of briefly claiming that there are no projects.
  return (
    <section aria-label="Projects" className="min-h-0 flex-1 overflow-y-auto px-5 py-4">
      <div className="mx-auto flex min-h-full max-w-[1400px] flex-col gap-3">
        <SearchAndView
          placeholder="Search projects..."
          search={search}
          onSearch={onSearch}
          view={view}
          onView={onView}
        >
          <h2 className="text-lg font-semibold">
            Projects <span className="font-normal text-faint">({shown.length})</span>
          </h2>
        </SearchAndView>
        {shown.length === 0 ? (
          <NoProjects
            isSearch={query !== ""}
            onCreateProject={canCreateProjects ? onCreateProject : undefined}
          />
        ) : (
          <ul
            onKeyDown={moveBetweenCards}
            className={classNames(
              "grid grid-cols-1",
              view === "grid" ? "gap-3 min-[640px]:grid-cols-2 min-[940px]:grid-cols-3" : "gap-1.5",
            )}
          >
            {shown.map(project => (
              <ProjectCard
                key={project.projectId}
                project={project}
                view={view}
                canManage={canManageProjectRow(project)}
                {...cardActions}
              />
            ))}
          </ul>
        )}
      </div>
    </section>
  )
}

function NoProjects({
  isSearch,
  onCreateProject,
}: {
  readonly isSearch: boolean
  /**
   * Undefined for users who may not create projects; the empty state then has no button.
   */
  readonly onCreateProject: (() => void) | undefined
}) {
  if (isSearch) {
    return (
      <EmptyState
        icon={<SearchX size={32} />}
        title="No projects found matching your search"
        className="flex-1"
      />
    )
  }
  return (
    <EmptyState
      icon={<FolderPlus size={36} />}
      title="No projects yet"
      className="flex-1"
      actions={
        onCreateProject && (
          <Button look="primary" size="large" icon={<Plus size={15} />} onClick={onCreateProject}>
            Create Your First Project
          </Button>
        )
      }
    >
      A project keeps the ontology files that belong together. Create one, then add your files to it.
    </EmptyState>
  )
}
