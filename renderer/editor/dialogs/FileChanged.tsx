/*
 * Settles which version counts by keeping the project's, taking the file's or combining both. The
 * request's comparison decides what is offered: with one, Compare is the primary button and
 * replaces the question with a comparison dialog; without one, there are only the two whole
 * versions. Each choice ends in a store action, which gets the file, or the entire change when
 * versions are combined.
 */
import { useState } from "react"
import { CompareSourcesDialog } from "../../codeView/CompareSourcesDialog.tsx"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { FileChange } from "../model/files/fileOnDisk.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

/** Which version of a file counts that another program has changed. */
export const fileChanged: ScreenDialog<FileChange> = {
  Dialog({ request: change, onClose }) {
    const { file, comparison } = change
    const store = useEditorScreenStore()
    const { takeFileVersion, keepProjectVersion, combineVersions } = store.getState()
    const [isComparing, setComparing] = useState(false)
    // Builds a click handler that closes the question first and then carries out the choice.
    // Combining goes the other way round and closes after it has succeeded.
    const then = (run: () => void) => () => {
      onClose()
      run()
    }
    // Closing the comparison only resets isComparing, which leads back to the question. Applying
    // closes the whole dialog, but only if combineVersions resolves to a truthy value; otherwise
    // the comparison stays open.
    if (comparison && isComparing)
      return (
        <CompareSourcesDialog
          comparison={comparison}
          words={ofFile}
          onClose={() => setComparing(false)}
          onApply={async ofProject => {
            if (await combineVersions(change, ofProject)) onClose()
          }}
        />
      )
    return (
      <DialogFrame
        title={`Another program has changed “${file.fileName}”`}
        role="alertdialog"
        hasCross={false}
        closesOnBackdrop={false}
        onClose={onClose}
        footer={
          <>
            <Button onClick={then(() => keepProjectVersion(file))}>Keep the Project's Version</Button>
            <Button
              look={comparison ? "secondary" : "primary"}
              onClick={then(() => void takeFileVersion(file))}
            >
              Take the File's Version
            </Button>
            {comparison && (
              <Button look="primary" onClick={() => setComparing(true)}>
                Compare
              </Button>
            )}
          </>
        }
      >
        <p className="text-muted">
          {comparison
            ? "You have edited the project's version since, too. The file's version would replace your edits; undo brings them back."
            : "The project has another version. If you take the file's, undo brings the project's back."}
        </p>
      </DialogFrame>
    )
  },
}

/**
 * The comparison's wording for this case: "mine" stands for the project's side and "latest" for
 * the file's. Cancelling is called "Back" because it returns to the question.
 */
const ofFile = {
  title: "Compare with the File",
  subtitle:
    "You and the other program have changed different places. Both are kept unless you choose otherwise.",
  conflict: "changed in the project and in the file",
  authors: { me: "Changed in the project", others: "Changed in the file", both: "Changed in both" },
  mine: "In the project",
  latest: "In the file",
  cancel: "Back",
} as const
