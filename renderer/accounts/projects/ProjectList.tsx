/*
 * Shows the projects that fit the search text, or an explanation when there are none. The parent
 * owns the search text, the view mode and the permissions; this code derives the filtered array
 * from them and hands it to the card list. The heading's count, the empty state and the cards all
 * come from that one array, so they agree with each other.
 */
import { FolderPlus, Plus, SearchX } from "lucide-react"
import { useDeferredValue, useMemo } from "react"
import { Button } from "../../ui/Button.tsx"
import { EmptyState } from "../../ui/EmptyState.tsx"
import { CardList } from "../CardList.tsx"
import { SearchAndView, type ViewMode } from "../SearchAndView.tsx"
import { ProjectCard, type ProjectCardActions } from "./ProjectCard.tsx"
import { filterProjects, type ProjectRecord } from "./projects.ts"

interface ProjectListProps {
  readonly projects: readonly ProjectRecord[]
  readonly search: string
  readonly onSearch: (search: string) => void
  readonly view: ViewMode
  readonly onView: (view: ViewMode) => void
  readonly canCreateProjects: boolean
  /**
   * Asked for each card separately, since the right to manage can differ between projects.
   */
  readonly canManageProjectRow: (project: ProjectRecord) => boolean
  readonly onCreateProject: () => void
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
  // The search box gets the current text while filtering uses this copy, which may lag behind.
  // After typing "a" and then "ab", the box can already read "ab" while the list still shows the
  // matches for "a", so a long list does not hold up typing.
  const query = useDeferredValue(search)
  // While the deferred text lags, both inputs are unchanged and the earlier result is reused. A
  // changed project must therefore arrive in a new array, because changing the old one in place
  // would not filter again.
  const shown = useMemo(() => filterProjects(projects, query), [projects, query])
  // Whether an empty list is blamed on the search depends on the deferred text, the same text that
  // produced the list.
  return (
    <section aria-label="Projects" className="flex min-h-0 flex-1 flex-col gap-3 px-5 pt-4">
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
        <CardList
          label="Projects"
          items={shown}
          itemKey={project => project.projectId}
          view={view}
          heights={{ grid: 128, list: 50 }}
          maxColumns={3}
          renderItem={project => (
            <ProjectCard
              project={project}
              view={view}
              canManage={canManageProjectRow(project)}
              {...cardActions}
            />
          )}
        />
      )}
    </section>
  )
}

function NoProjects({
  isSearch,
  onCreateProject,
}: {
  readonly isSearch: boolean
  /**
   * Undefined when the user may not create projects, which leaves out the button but keeps the
   * explanation.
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
