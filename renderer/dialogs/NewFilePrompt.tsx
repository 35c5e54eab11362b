import { isOntologyFilePath } from "../../protocol/ontologyFiles.ts"
import { refuseFileName } from "../files/fileUploads.ts"
import { refuseTypedName } from "../files/projectFiles.ts"
import { PromptDialog } from "./PromptDialog.tsx"

interface NewFilePromptProps {
  readonly isOpen: boolean
  /** The project that gets the file. */
  readonly projectId: string
  readonly onConfirm: (fileName: string) => void
  readonly onCancel: () => void
}

/** Asks for the name of a new ontology file, which must be free in its project. */
export function NewFilePrompt({ projectId, onConfirm, ...rest }: NewFilePromptProps) {
  return (
    <PromptDialog
      title="New Ontology File"
      message="Enter a filename for the new ontology."
      defaultValue="my-ontology.owl"
      confirmLabel="Create"
      validate={typed => refuseNewFileName(projectId, meantName(typed))}
      onConfirm={typed => onConfirm(meantName(typed))}
      {...rest}
    />
  )
}

/** Whoever types "plants.ttl" over the marked part of "my-ontology.owl" means just that. */
function meantName(typed: string): string {
  const stem = typed.replace(/\.owl$/i, "")
  return isOntologyFilePath(stem) ? stem : typed
}

async function refuseNewFileName(projectId: string, name: string): Promise<string | undefined> {
  const refusal = refuseTypedName(name)
  if (refusal) return refusal
  // Without an answer the server decides when the file arrives; it never replaces a stored one.
  return refuseFileName(projectId, name).catch(() => undefined)
}
