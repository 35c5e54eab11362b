/*
 * Frames a project's settings as a dialog whose tabs depend on the platform and the user's rights.
 * The chosen tab and the edited text live in the settings object, and the sharing form's state in
 * a second object, so the modal only routes them to the tab on display. Only the selected tab's
 * content is mounted, and the save button in the footer reaches the general tab's form through a
 * shared id.
 */
import { useId } from "react"
import type { ProjectRole } from "../../../protocol/roles.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { type Tab, Tabs } from "../../ui/Tabs.tsx"
import { ProjectGeneralTab } from "./ProjectGeneralTab.tsx"
import { ProjectMembersTab } from "./ProjectMembersTab.tsx"
import type { ProjectMember, ProjectRecord } from "./projects.ts"
import type { useAddProjectMembers } from "./useAddProjectMembers.ts"
import type { ProjectSettingsTab, useProjectSettings } from "./useProjectSettings.ts"

/**
 * Also the source from which the tabs and member rows pick their own props, so renaming a property
 * here reaches them too.
 */
export interface ProjectSettingsModalProps {
  readonly project: ProjectRecord
  /**
   * Typed from the hook's return value, so the hook must be called by the parent and its result
   * passed in; the edited text then does not depend on which tab is mounted.
   */
  readonly settings: ReturnType<typeof useProjectSettings>
  readonly sharing: ReturnType<typeof useAddProjectMembers>
  readonly workspaceId: string | undefined
  /**
   * Governs the general tab's inputs and the save button; canManage separately governs the member
   * controls and the danger tab.
   */
  readonly canEdit: boolean
  readonly canManage: boolean
  readonly isWorkspaceOwner: boolean
  /**
   * Decides whether a member's role menu offers to hand over ownership.
   */
  readonly isProjectOwner: boolean
  readonly onDelete: (project: ProjectRecord) => void
  readonly onRoleChange: (project: ProjectRecord, member: ProjectMember, role: ProjectRole) => void
  readonly onRemoveMember: (project: ProjectRecord, member: ProjectMember) => void
}

export function ProjectSettingsModal(props: ProjectSettingsModalProps) {
  const { project, settings, canEdit, canManage, onDelete } = props
  // Generated per instance, so two mounted dialogs could not submit each other's form.
  const formId = useId()
  // The general tab is always present, which makes it a valid fallback when the remembered tab is
  // not in this array.
  const tabs: Tab<ProjectSettingsTab>[] = [{ id: "general", label: "General" }]
  if (!isDesktopApp()) tabs.push({ id: "members", label: `Members (${project.members?.length ?? 0})` })
  // If "danger" is open and canManage turns false, the lookup below finds nothing and yields
  // "general". The remembered value stays "danger", so that tab shows again if the right returns
  // before another is picked.
  if (canManage) tabs.push({ id: "danger", label: "Danger Zone" })
  // A tab can go while it is open, with the right to manage the project.
  const tab = tabs.find(({ id }) => id === settings.projectSettingsTab)?.id ?? "general"

  // The footer lies outside the form element, hence the explicit form id on the submit button. It
  // appears with the general tab only, because on other tabs that form is not mounted. A name of
  // nothing but spaces trims to an empty string and keeps saving disabled. Clicks on the backdrop
  // do not close the dialog, so a stray click cannot discard typed text.
  return (
    <DialogFrame
      title="Project Settings"
      subtitle={<span className="block truncate">{project.name}</span>}
      onClose={settings.closeProjectSettings}
      closesOnBackdrop={false}
      flush
      // At least the height of the longest tab, so that the frame does not jump.
      className="min-h-[min(464px,100%)]"
      footer={
        tab === "general" && (
          <>
            <Button onClick={settings.closeProjectSettings}>{canEdit ? "Cancel" : "Close"}</Button>
            {canEdit && (
              <Button
                look="primary"
                type="submit"
                form={formId}
                busy={settings.savingProject}
                disabled={settings.savingProject || !settings.editingProjectName.trim()}
              >
                Save Changes
              </Button>
            )}
          </>
        )
      }
    >
      <Tabs
        label="Project settings"
        tabs={tabs}
        selected={tab}
        onSelect={settings.setProjectSettingsTab}
        className="px-4"
      />
      <div className="min-h-0 flex-1 overflow-y-auto px-4 py-4">
        {tab === "general" && (
          <ProjectGeneralTab formId={formId} project={project} settings={settings} canEdit={canEdit} />
        )}
        {tab === "members" && <ProjectMembersTab {...props} />}
        {tab === "danger" && <ProjectDangerZone onDelete={() => onDelete(project)} />}
      </div>
    </DialogFrame>
  )
}

/**
 * Calls back at once on a click and asks for no confirmation of its own.
 */
function ProjectDangerZone({ onDelete }: { readonly onDelete: () => void }) {
  return (
    <section className="flex flex-col gap-3">
      <div>
        <h3 className="font-semibold text-error">Danger Zone</h3>
        <p className="text-muted">
          Actions in this section are irreversible. Please be certain before proceeding.
        </p>
      </div>
      <div className="flex items-center gap-4 rounded border border-error/40 p-3">
        <div className="min-w-0 flex-1">
          <div className="font-medium">Delete this project</div>
          <p className="text-sm text-muted">Once deleted, all files and data will be permanently removed.</p>
        </div>
        <Button look="danger" onClick={onDelete}>
          Delete Project
        </Button>
      </div>
    </section>
  )
}
