/*
 * Shows the first wizard step as a form over state that the wizard object holds, so nothing picked
 * here is kept in the component itself. A picked file goes to setFile, and the radio buttons and
 * the field under the selected one write to setDestination. Analyze stays disabled until there is
 * a file and a destination with a name, and then hands over to wizard.analyze. While anything is
 * busy the button is disabled too, so a second analysis can't be started from it.
 */
import { ArrowRight, FileText } from "lucide-react"
import { useId } from "react"
import { listExtensions } from "../../../protocol/ontologyFiles.ts"
import { formatFileSize } from "../../files/projectFiles.ts"
import { Button } from "../../ui/Button.tsx"
import { CheckBox } from "../../ui/CheckBox.tsx"
import { chooseOnEnter } from "../../ui/chooseOnEnter.ts"
import { Select } from "../../ui/Select.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { StepButtons, StepHeading } from "./StepParts.tsx"
import type { MergeWizardState } from "./useMergeWizard.ts"

/** Which file is merged, and where the result goes. */
export function ChooseSource({
  wizard,
  projectTitle,
  fileNames,
  canStoreFiles,
  onClose,
}: {
  readonly wizard: MergeWizardState
  readonly projectTitle: string
  readonly fileNames: readonly string[]
  /**
   * When false, only the new file choice is disabled. Merging into the current ontology or an
   * existing file stays possible.
   */
  readonly canStoreFiles: boolean
  readonly onClose: () => void
}) {
  const { file, setFile, destination, setDestination, busy, error, analyze } = wizard
  // Serves as the name shared by the three radio inputs, which is what makes the browser treat
  // them as one group. Being generated, it won't clash with radio groups elsewhere on the page.
  const fieldId = useId()
  // The current ontology needs no file name. The other two kinds do, and a name of spaces counts
  // as none, so "   " keeps Analyze disabled.
  const isNamed = destination.kind === "current" || destination.fileName.trim() !== ""
  // Selecting a radio replaces the whole destination instead of changing its kind alone. An
  // existing file therefore starts at "", which matches the "Select existing file" option, and a
  // new file starts at "merged-output.owl". A name typed earlier is lost on switching away and
  // back. The "current" kind carries no fileName, so the argument is dropped for it.
  const choice = (kind: typeof destination.kind, label: string, fileName: string) => (
    <CheckBox
      type="radio"
      name={fieldId}
      label={label}
      checked={destination.kind === kind}
      disabled={kind === "newFile" && !canStoreFiles}
      onChange={() => setDestination(kind === "current" ? { kind } : { kind, fileName })}
    />
  )
  return (
    <>
      <StepHeading
        title="Select Source Ontology"
        text={`Choose the ontology file you want to merge into ${projectTitle}`}
      />
      <label className="flex cursor-pointer flex-col items-center gap-1 rounded-lg border border-dashed border-line-strong px-4 py-5 focus-within:outline-2 focus-within:outline-accent hover:bg-hover">
        <span className="font-medium text-accent">Choose file</span>
        <span className="text-sm text-faint">Supported formats: {listExtensions()}</span>
        <input
          type="file"
          className="sr-only"
          accept={listExtensions()}
          onKeyDown={chooseOnEnter}
          onChange={event => {
            // With an empty file list picked is undefined, and the file chosen earlier stays in
            // place.
            const [picked] = event.target.files ?? []
            if (picked) setFile(picked)
          }}
        />
      </label>
      {file && (
        <div className="flex items-center gap-2 rounded border border-line bg-sunken px-3 py-2">
          <FileText size={15} aria-hidden className="shrink-0 text-muted" />
          <span className="truncate font-medium">{file.name}</span>
          <span className="shrink-0 text-sm text-muted">{formatFileSize(file.size)}</span>
        </div>
      )}
      <fieldset className="flex flex-col gap-2">
        <legend className="pb-1 text-sm font-medium text-muted">Merge Destination</legend>
        {choice("current", `Merge into current file (${projectTitle})`, "")}
        {choice("existingFile", "Merge into existing file in this project", "")}
        {destination.kind === "existingFile" && (
          <div className="pl-6">
            <Select
              aria-label="Existing file"
              value={destination.fileName}
              onChange={event => setDestination({ kind: "existingFile", fileName: event.target.value })}
            >
              <option value="">Select existing file</option>
              {fileNames.map(name => (
                <option key={name}>{name}</option>
              ))}
            </Select>
          </div>
        )}
        {choice("newFile", "Save as new file in this project", "merged-output.owl")}
        {destination.kind === "newFile" && (
          <div className="pl-6">
            <TextInput
              aria-label="New file name"
              placeholder="New file name (e.g. merged-output.owl)"
              value={destination.fileName}
              onChange={event => setDestination({ kind: "newFile", fileName: event.target.value })}
            />
          </div>
        )}
      </fieldset>
      <StepButtons error={error}>
        <Button onClick={onClose}>Cancel</Button>
        <Button
          look="primary"
          busy={busy === "analyzing"}
          disabled={!file || !isNamed || busy !== null}
          onClick={() => void analyze()}
        >
          {busy === "analyzing" ? "Analyzing..." : "Analyze"}
          {busy !== "analyzing" && <ArrowRight size={14} aria-hidden />}
        </Button>
      </StepButtons>
    </>
  )
}
