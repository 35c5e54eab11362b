/*
 * Shows a project's name and description as a form, with a read-only list of facts about the
 * project beneath it. The typed text lives in the settings object passed in, so this component
 * holds no state: each keystroke goes to a setter there, and submitting calls that object's save
 * handler. The form draws no submit button; whoever renders it supplies one tied to the form by
 * its id.
 */
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { localDate } from "../../core/localDate.ts"
import { Field } from "../../ui/Field.tsx"
import { TextArea } from "../../ui/TextArea.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import type { ProjectSettingsModalProps } from "./ProjectSettingsModal.tsx"

interface ProjectGeneralTabProps extends Pick<ProjectSettingsModalProps, "project" | "settings" | "canEdit"> {
  /**
   * Must equal the form attribute of the submit button outside this form, otherwise that button
   * submits nothing.
   */
  readonly formId: string
}

export function ProjectGeneralTab({ formId, project, settings, canEdit }: ProjectGeneralTabProps) {
  // Label and value pairs; the labels also serve as React keys below, so they must differ. On the
  // desktop the spread adds an empty array, which leaves three rows instead of four.
  const facts = [
    ["Created:", localDate(project.createdAt)],
    ["Last Updated:", localDate(project.updatedAt)],
    ["Files:", project.fileCount],
    ...(isDesktopApp() ? [] : [["Members:", project.memberCount]]),
  ]
  const { saveError } = settings
  // A failed save names one field, so at most one of the two inputs shows the reason and the other
  // gets null.
  const errorOf = (field: "name" | "description") => (saveError?.field === field ? saveError.reason : null)
  return (
    <form
      id={formId}
      className="flex flex-col gap-4"
      onSubmit={event => {
        // Without this the browser would carry out its own form submission and reload the page.
        event.preventDefault()
        void settings.handleSaveProjectSettings()
      }}
    >
      <Field label="Project Name" error={errorOf("name")}>
        {field => (
          <TextInput
            {...field}
            disabled={!canEdit}
            maxLength={255}
            placeholder="Enter project name"
            value={settings.editingProjectName}
            onChange={event => settings.setEditingProjectName(event.target.value)}
          />
        )}
      </Field>
      <Field label="Description" error={errorOf("description")}>
        {field => (
          <TextArea
            {...field}
            rows={4}
            disabled={!canEdit}
            maxLength={1000}
            placeholder="Enter project description"
            value={settings.editingProjectDescription}
            onChange={event => settings.setEditingProjectDescription(event.target.value)}
          />
        )}
      </Field>
      <section className="rounded border border-line bg-sunken px-3 py-2.5">
        <h3 className="mb-1.5 text-sm font-medium text-muted">Project Info</h3>
        <dl className="grid grid-cols-2 gap-x-6 gap-y-1">
          {facts.map(([name, value]) => (
            <div key={name} className="flex justify-between gap-2">
              <dt className="text-faint">{name}</dt>
              <dd className="tabular-nums">{value}</dd>
            </div>
          ))}
        </dl>
      </section>
    </form>
  )
}
