/*
 * Joins the hooks that load and change workspaces and projects, and chooses between the loading
 * text, an error and the page. The notices come first, because their toasts and questions are
 * handed to the hooks after them; the workspace's members then feed the loading of projects, and
 * the loaded projects feed the settings dialog. Hooks that change something receive loadData or a
 * refresh function, so that the screen can follow the server. Dialogs are placed beside the page
 * and so stay mounted when a reload takes it away.
 */
import { useCallback, useEffect, useState } from "react"
import { CollaborationToasts } from "../../collaboration/CollaborationToasts.tsx"
import { useAuth } from "../../core/AuthContext.tsx"
import { getAppVersion } from "../../core/appVersionModule.ts"
import { prewarmDesktopServices } from "../../core/desktop/desktopFastPaths.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import type { PickedFile } from "../../core/pickOntologyFile.ts"
import { Spinner } from "../../ui/Spinner.tsx"
import { screenOnDemand } from "../../ui/screenOnDemand.tsx"
import { useDelayedSpinner } from "../../ui/useDelayedSpinner.ts"
import { AdminSettingsPanel } from "../administration/AdminSettingsPanel.tsx"
import { ConfirmModal } from "../ConfirmModal.tsx"
import type { ViewMode } from "../SearchAndView.tsx"
import { SettingsModal } from "../settings/SettingsModal.tsx"
import { UnreadableNotice } from "../UnreadableNotice.tsx"
import { useDashboardNotices } from "../useDashboardNotices.ts"
import { InviteWorkspaceMemberModal } from "../workspaces/InviteWorkspaceMemberModal.tsx"
import { useMemberInvitation } from "../workspaces/useMemberInvitation.ts"
import { useWorkspaceMemberActions } from "../workspaces/useWorkspaceMemberActions.ts"
import { useWorkspaceMembersPolling } from "../workspaces/useWorkspaceMembersPolling.ts"
import { WorkspaceMembersSection } from "../workspaces/WorkspaceMembersSection.tsx"
import { CreateProjectModal } from "./CreateProjectModal.tsx"
import { PendingFileBanner } from "./PendingFileBanner.tsx"
import { ProjectDashboardHeader } from "./ProjectDashboardHeader.tsx"
import { ProjectList } from "./ProjectList.tsx"
import { ProjectSettingsModal } from "./ProjectSettingsModal.tsx"
import { RenameProjectDialog } from "./RenameProjectDialog.tsx"
import { useAddProjectMembers } from "./useAddProjectMembers.ts"
import { useDashboardPermissions } from "./useDashboardPermissions.ts"
import { useDashboardProjects } from "./useDashboardProjects.ts"
import { useProjectMemberActions } from "./useProjectMemberActions.ts"
import { useProjectRenameDelete } from "./useProjectRenameDelete.ts"
import { useProjectSettings } from "./useProjectSettings.ts"
import { WorkspaceLoadError } from "./WorkspaceLoadError.tsx"

/**
 * The guide's code is imported on demand instead of with the start screen. The inner function
 * picks the component out of its module.
 */
const UserGuideDialog = screenOnDemand(
  async () => (await import("../../help/guide/UserGuideDialog.tsx")).UserGuideDialog,
)

interface ProjectDashboardProps {
  /**
   * Not called for a project that is restricted for this user; openProject shows a notice instead.
   */
  readonly onSelectProject: (projectId: string, projectName: string) => void
  /** A local file that goes into the project that the user opens next. */
  readonly pendingFile?: PickedFile | null
  readonly onOpenLocalFile?: () => Promise<void>
  readonly onCancelPendingFile?: () => void
}

/** The start screen: the workspace's projects. */
export function ProjectDashboard({
  onSelectProject,
  pendingFile,
  onOpenLocalFile,
  onCancelPendingFile,
}: ProjectDashboardProps) {
  const { user, logout, switchWorkspace, refreshPermissions } = useAuth()

  const notices = useDashboardNotices()
  const { showToast, showConfirm, showConfirmDialog, confirmModal } = notices
  const workspace = useWorkspaceMembersPolling(user)
  // Takes logout because a session that has ended in the browser must sign out instead of showing
  // a load error. It also takes the workspace, since a change among its members calls for reading
  // the projects again.
  const { projects, unreadable, loading, hasLoaded, loadError, loadData } = useDashboardProjects(
    user,
    workspace,
    logout,
  )
  // Works on the loaded projects, so an open settings dialog can show the fresh record after a
  // reload.
  const settings = useProjectSettings(projects, showToast, loadData)
  const { projectSettingsModal, closeProjectSettings, refreshProjectSettings, openProjectSettings } = settings
  // The last argument is the project open in the settings. The rights for the open project refer
  // to it, while canManageProjectRow is asked for each row of the list.
  const permissions = useDashboardPermissions(
    user,
    workspace.teamMembers,
    workspace.workspaceOwnerId,
    projectSettingsModal,
  )
  // Needs closeProjectSettings because a project can also be deleted from within its settings,
  // which must not stay open for a project that is gone.
  const renameDelete = useProjectRenameDelete({ showToast, showConfirm, loadData, closeProjectSettings })
  const { handleDeleteProject } = renameDelete
  const memberActions = useProjectMemberActions({ showToast, showConfirm, refreshProjectSettings })
  const sharing = useAddProjectMembers({
    projectSettingsModal,
    refreshProjectSettings,
    teamMembers: workspace.teamMembers,
    showToast,
  })

  const workspaceMemberActions = useWorkspaceMemberActions({
    user,
    switchWorkspace,
    showToast,
    showConfirm,
    showConfirmDialog,
    loadData,
  })
  const { handleInviteMember } = useMemberInvitation(user, showToast, workspace.refreshMembers)

  // View and search are kept here and not in the list, because the page unmounts while the loading
  // text or an error is shown. A reload would otherwise empty the search.
  const [view, setView] = useState<ViewMode>("grid")
  const [search, setSearch] = useState("")
  const [isCreating, setIsCreating] = useState(false)
  const [isInviting, setIsInviting] = useState(false)
  const [isSettingUp, setIsSettingUp] = useState(false)
  const [isReadingGuide, setIsReadingGuide] = useState(false)
  const [isAdministering, setIsAdministering] = useState(false)
  const closeSettings = useCallback(() => setIsSettingUp(false), [])
  const closeInvitation = useCallback(() => setIsInviting(false), [])
  const [appVersion, setAppVersion] = useState("")

  // Runs on mounting and doesn't hold up the page: the version is empty until it arrives, and the
  // header leaves it out until then.
  useEffect(() => {
    prewarmDesktopServices()
    void getAppVersion().then(setAppVersion)
  }, [])

  const { teamMembers } = workspace
  // Opens a project unless it is restricted. An id that is not in the list has no restriction to
  // read, so it goes through to onSelectProject like an open one.
  const openProject = useCallback(
    (projectId: string, name: string) => {
      const project = projects.find(each => each.projectId === projectId)
      if (!project?.isPrivateRestricted) return onSelectProject(projectId, name)
      // Finds the owner's name by id: with ownerId "bob" the notice says "Ask bob". If the members
      // haven't arrived or the owner is not among them, it says "Ask its owner".
      const owner = teamMembers.find(({ id }) => id === project.ownerId)?.username ?? "its owner"
      showToast(`“${name}” is private. Ask ${owner} to share it with you.`, "info")
    },
    [projects, teamMembers, onSelectProject, showToast],
  )

  // A reload that takes but a moment leaves the page as it stands.
  const isReloading = useDelayedSpinner(loading)
  // The first load has no page to leave standing, so it counts as waiting at once. Later ones
  // count only when the delayed spinner says so, which keeps a quick reload from making the page
  // flicker.
  const isWaiting = isReloading || (loading && !hasLoaded)

  // Uses || so that an empty name also falls through: first the name from the workspace, then the
  // one in the session, then a plain word. The settings and the invitation get the same title.
  const workspaceTitle = isDesktopApp()
    ? "My projects"
    : workspace.workspaceDisplayName || user?.workspaceName || "Workspace"
  // Only describes the page. Nothing of it mounts unless the return below chooses it.
  const page = (
    <main className="flex h-full flex-col">
      <ProjectDashboardHeader
        title={workspaceTitle}
        appVersion={appVersion}
        username={user?.username ?? ""}
        canCreateProjects={permissions.canCreateProjects}
        isEmpty={projects.length === 0}
        onCreateProject={() => setIsCreating(true)}
        onSwitchWorkspace={switchWorkspace}
        onAdminSettings={user?.isAdmin ? () => setIsAdministering(true) : undefined}
        onSettings={() => setIsSettingUp(true)}
        onUserGuide={() => setIsReadingGuide(true)}
        onLogout={logout}
      />
      <PendingFileBanner
        pendingFile={pendingFile ?? null}
        onOpenLocalFile={onOpenLocalFile}
        onCancel={onCancelPendingFile}
      />
      <UnreadableNotice count={unreadable} noun="project" className="mx-5 mt-3" />
      <ProjectList
        projects={projects}
        search={search}
        onSearch={setSearch}
        view={view}
        onView={setView}
        canCreateProjects={permissions.canCreateProjects}
        canManageProjectRow={permissions.canManageProjectRow}
        onCreateProject={() => setIsCreating(true)}
        cardActions={{
          onOpen: openProject,
          onSettings: openProjectSettings,
          onRename: renameDelete.startRename,
          onDelete: handleDeleteProject,
        }}
      />
      {!isDesktopApp() && (
        <WorkspaceMembersSection
          teamMembers={workspace.teamMembers}
          currentUserEmail={user?.email}
          isWorkspaceOwner={permissions.isWorkspaceOwner}
          canInviteMembers={permissions.canInviteMembers}
          onInvite={() => setIsInviting(true)}
          actions={workspaceMemberActions}
        />
      )}
    </main>
  )

  // Waiting is checked before the error, so a retry that takes long shows the loading text and not
  // the old failure.
  return (
    <>
      {isWaiting ? (
        <DashboardLoading />
      ) : loadError ? (
        <WorkspaceLoadError
          error={loadError}
          onRetry={loadData}
          onSwitchWorkspace={switchWorkspace}
          onSignOut={logout}
        />
      ) : (
        page
      )}
      {/* Beside the page, so that what was typed outlasts its reloads. */}
      <CreateProjectModal isOpen={isCreating} onClose={() => setIsCreating(false)} onSuccess={loadData} />
      {isReadingGuide && <UserGuideDialog isOpen onClose={() => setIsReadingGuide(false)} />}
      <AdminSettingsPanel isOpen={isAdministering} onClose={() => setIsAdministering(false)} />
      <SettingsModal
        isOpen={isSettingUp}
        onClose={closeSettings}
        onLogout={logout}
        user={{
          username: user?.username ?? "",
          email: user?.email ?? "",
          workspaceName: workspaceTitle,
          workspaceId: user?.workspaceId,
        }}
        isWorkspaceOwner={permissions.isWorkspaceOwner}
        onWorkspaceRenamed={name => {
          // Changes the title at once, without waiting for the members to be polled again. The
          // permissions are refreshed afterwards and not awaited.
          workspace.setWorkspaceDisplayName(name)
          void refreshPermissions()
        }}
      />
      <InviteWorkspaceMemberModal
        isOpen={isInviting}
        onClose={closeInvitation}
        workspaceName={workspaceTitle}
        existingMemberEmails={workspace.teamMembers.map(({ email }) => email)}
        onInvite={handleInviteMember}
      />
      {projectSettingsModal && (
        <ProjectSettingsModal
          project={projectSettingsModal}
          settings={settings}
          sharing={sharing}
          workspaceId={user?.workspaceId}
          canEdit={permissions.canEditOpenProject}
          canManage={permissions.canManageOpenProject}
          isWorkspaceOwner={permissions.isWorkspaceOwner}
          isProjectOwner={permissions.projectRoleForUser(projectSettingsModal) === "OWNER"}
          onDelete={handleDeleteProject}
          onRoleChange={memberActions.handleUpdateProjectMemberRole}
          onRemoveMember={memberActions.handleRemoveProjectMember}
        />
      )}
      {renameDelete.renaming && (
        <RenameProjectDialog
          newName={renameDelete.newName}
          onNewName={renameDelete.setNewName}
          error={renameDelete.renameError}
          isSaving={renameDelete.isSavingName}
          onRename={() => void renameDelete.handleRenameProject()}
          onCancel={renameDelete.cancelRename}
        />
      )}
      {confirmModal && (
        <ConfirmModal
          isOpen
          {...confirmModal.request}
          isBusy={confirmModal.isRunning}
          onConfirm={() => void notices.confirm()}
          onCancel={notices.cancelConfirm}
        />
      )}
      <div className="pointer-events-none fixed right-4 bottom-4 z-[9500] w-80">
        <CollaborationToasts toasts={notices.toasts} onDismiss={notices.dismissToast} />
      </div>
    </>
  )
}

/**
 * The text is in the document from the first render and only its opacity changes: it starts to
 * fade in after 150 ms and is fully visible at 350 ms. Tests can therefore find it immediately,
 * although a short wait shows nothing.
 */
function DashboardLoading() {
  return (
    <main className="flex h-full items-center justify-center">
      {/* Shown only when the wait is long enough to be noticed. */}
      <div
        role="status"
        className="flex flex-col items-center gap-3 text-muted transition-opacity delay-150 duration-200 starting:opacity-0"
      >
        <Spinner size={28} />
        Loading dashboard...
      </div>
    </main>
  )
}
