/*
 * Lists files to open, filtered by the search text, and offers to create a file or bring one in
 * from the computer. The parent project steers nearly everything: with one, its files are listed
 * and loaded by file id; without one, the user's own and shared files are listed and opened by
 * project id. Creating and opening local files also depend on the host, which either gets a
 * message to do the work or leaves it to this code. Failures while creating a file end in one
 * notification, and the dialog then stays open.
 */
import { FilePlus2, FileText, FolderOpen, RefreshCw, Trash2 } from "lucide-react"
import { useState } from "react"
import { fileNameIn } from "../../protocol/ontologyFiles.ts"
import { firePageEvent } from "../../protocol/pageEvents.ts"
import { hasWords } from "../../protocol/searchWords.ts"
import { hasCodeEditorHost, isDesktopApp } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import { newOntologyTemplate } from "../files/newOntologyTemplate.ts"
import { storeProjectFile } from "../files/storeProjectFile.ts"
import { Badge } from "../ui/Badge.tsx"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { EmptyState } from "../ui/EmptyState.tsx"
import { IconButton } from "../ui/IconButton.tsx"
import { SearchInput } from "../ui/SearchInput.tsx"
import { NewFilePrompt } from "./NewFilePrompt.tsx"

interface FileRecord {
  readonly id: string
  readonly filename: string
  readonly projectId?: string
}

interface OpenFileDialogProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  /** Kept by the caller, so that the next look goes on where this one ended. */
  readonly search: string
  readonly onSearchChange: (text: string) => void
  readonly myFiles: readonly FileRecord[]
  readonly sharedFiles: readonly FileRecord[]
  readonly projectFiles: readonly FileRecord[]
  /** The project whose files are shown; without one the user's own and the shared files are. */
  readonly parentProjectId: string | null
  readonly currentProjectId: string | null
  readonly currentFileId: string | null
  readonly currentFileName: string | null
  readonly onSwitchFile: (projectId: string) => void
  readonly onLoadProjectFile: (fileId: string, fileName: string) => void
  /** Brings a file of this computer into the project. */
  readonly onOpenLocalFile: () => void
  /**
   * Without it no row offers deletion.
   */
  readonly onDeleteFile?: ((projectId: string, fileName: string) => void) | undefined
  /**
   * The refresh button appears only if this is given and a project's files are shown.
   */
  readonly onRefresh?: (() => void) | undefined
  /**
   * This and partitionStrategy are not read here, only passed on in the messages to the host.
   */
  readonly importMode: string
  readonly partitionStrategy: string
}

/**
 * Cuts from the last dot on: "plants.v2.owl" gives "plants.v2", and a name without a dot stays as
 * it is.
 */
const withoutExtension = (fileName: string) => fileName.replace(/\.[^.]*$/, "")

/** Chooses the file that the editor shows, or makes a new one. */
export function OpenFileDialog(props: OpenFileDialogProps) {
  const { isOpen, onClose, search, parentProjectId, sharedFiles, onRefresh } = props
  // Must stay above the early return, since React needs the same hooks in the same order on each
  // render.
  const [isNaming, setNaming] = useState(false)
  if (!isOpen) return null

  const all = parentProjectId ? props.projectFiles : [...props.myFiles, ...sharedFiles]
  const files = all.filter(file => hasWords(file.filename, search))
  // Takes the first that is not empty: the project id, the file's own id, then the file name
  // without its extension.
  const projectIdOf = (file: FileRecord) => file.projectId || file.id || withoutExtension(file.filename)
  const { currentFileId, currentFileName, currentProjectId } = props
  // Ids decide whenever both the row and the open file have one; names count only otherwise. With
  // row id "f1" and open file id "f2", the row is not active even if both are called "plants.owl".
  const isActive = (file: FileRecord) => {
    // Drops undefined and empty ids, so that two missing ids do not pass for a match.
    const ids = [file.id, file.projectId].filter(Boolean)
    const openIds = [currentFileId, currentProjectId].filter(Boolean)
    // The ids left here are not empty, so the fallback to "" only satisfies the type checker.
    if (ids.length > 0 && openIds.length > 0) return openIds.some(id => ids.includes(id ?? ""))
    // Files of two projects may have the same name: it says nothing where there are ids.
    return [currentFileName, currentProjectId].some(
      name => name === file.filename || name === projectIdOf(file),
    )
  }

  // Closes in any case, but does not load the active file again. A project file is loaded by its
  // id and name, while other files are opened through their project id.
  const open = (file: FileRecord) => {
    onClose()
    if (isActive(file)) return
    if (parentProjectId) props.onLoadProjectFile(file.id, file.filename)
    else props.onSwitchFile(projectIdOf(file))
  }

  const openLocalFile = () => {
    // askHost closes the dialog itself, hence the return before onClose.
    if (hasCodeEditorHost() || !parentProjectId) return askHost("openLocalFile")
    onClose()
    props.onOpenLocalFile()
  }

  // Hands the task to the host and closes without waiting for a reply. It is declared below
  // openLocalFile, which is fine because that function runs only on a click, after this constant
  // is set.
  const askHost = (type: "openLocalFile" | "createNewFile") => {
    const choices = { importMode: props.importMode, partition: props.partitionStrategy }
    // Spreading a null or empty project id adds nothing, so the message has a projectId only
    // inside a project.
    window.vscode?.postMessage({ type, ...(parentProjectId && { projectId: parentProjectId }), ...choices })
    onClose()
  }

  // The order of the tests matters. A code editor host does the work even inside a project;
  // elsewhere a project asks for a name first; without a project the host is asked, except in the
  // desktop app, which writes the file itself. The naming and desktop routes leave the dialog open
  // until the file exists.
  const createFile = () => {
    if (hasCodeEditorHost()) askHost("createNewFile")
    else if (parentProjectId) setNaming(true)
    else if (!isDesktopApp()) askHost("createNewFile")
    else createLocalFile(onClose).catch(tellFailure)
  }

  return (
    <DialogFrame
      title={parentProjectId ? `Project Files (${files.length})` : "Open File"}
      hasCross={false}
      flush
      className="h-[480px]"
      onClose={onClose}
      footer={
        <>
          <Button icon={<FilePlus2 size={14} />} disabled={!window.vscode} onClick={createFile}>
            Create New File
          </Button>
          <Button icon={<FolderOpen size={14} />} disabled={!window.vscode} onClick={openLocalFile}>
            Open Local File...
          </Button>
          <span className="flex-1" />
          <Button onClick={onClose}>Cancel</Button>
        </>
      }
    >
      <div className="flex gap-1 px-4 pt-1 pb-2">
        <SearchInput autoFocus placeholder="Search files..." value={search} onChange={props.onSearchChange} />
        {parentProjectId && onRefresh && (
          <IconButton label="Refresh file list" icon={<RefreshCw size={14} />} onClick={onRefresh} />
        )}
      </div>
      {files.length === 0 ? (
        <EmptyState className="flex-1" title="No files found">
          {search
            ? `No files match "${search}". Try a different search.`
            : "Upload or open a local file to get started."}
        </EmptyState>
      ) : (
        <ul className="min-h-0 flex-1 overflow-y-auto border-y border-line py-1">
          {files.map(file => {
            // Looked up by id, because the list has already been merged and the rows do not say
            // where they came from.
            const isShared = sharedFiles.some(({ id }) => id === file.id)
            // Only the user's own files can be deleted from here, neither shared ones nor those in
            // a project's list.
            const canDelete = !parentProjectId && props.onDeleteFile && !isShared
            return (
              <OpenFileRow
                key={file.id}
                name={file.filename}
                isShared={isShared}
                isActive={isActive(file)}
                onOpen={() => open(file)}
                onDelete={
                  canDelete ? () => props.onDeleteFile?.(projectIdOf(file), file.filename) : undefined
                }
              />
            )
          })}
        </ul>
      )}
      <NewFilePrompt
        isOpen={isNaming}
        projectId={parentProjectId ?? ""}
        onCancel={() => setNaming(false)}
        onConfirm={name => {
          // Only the name prompt goes away at once; the dialog behind it waits for the file to be
          // stored.
          setNaming(false)
          void createProjectFile(parentProjectId ?? "", name).then(fileId => {
            // No id means that storing failed and the user has been told, so the dialog stays for
            // another try.
            if (!fileId) return
            onClose()
            props.onLoadProjectFile(fileId, name)
          })
        }}
      />
    </DialogFrame>
  )
}

function OpenFileRow({
  name,
  isShared,
  isActive,
  onOpen,
  onDelete,
}: {
  readonly name: string
  readonly isShared: boolean
  readonly isActive: boolean
  readonly onOpen: () => void
  /**
   * Undefined leaves out the delete button.
   */
  readonly onDelete: (() => void) | undefined
}) {
  return (
    <li className="flex items-center px-2 hover:bg-hover">
      <button
        type="button"
        onClick={onOpen}
        className="flex h-7 min-w-0 flex-1 items-center gap-2 rounded px-2 text-left"
      >
        <FileText
          size={14}
          aria-hidden
          className={classNames("shrink-0", isShared ? "text-notable" : "text-accent")}
        />
        <span className={classNames("truncate", isActive && "font-medium")}>{name}</span>
        {isActive && <Badge tone="accent">ACTIVE</Badge>}
      </button>
      {onDelete && (
        <IconButton danger size="small" label="Delete file" icon={<Trash2 size={13} />} onClick={onDelete} />
      )}
    </li>
  )
}

/** Stores an empty ontology in a project and gives its id; nothing after a failure, which is shown. */
async function createProjectFile(projectId: string, fileName: string): Promise<string | undefined> {
  try {
    // The await has to be inside the try: a returned promise that failed later would get past the
    // catch.
    return (await storeProjectFile(projectId, new File([newOntologyTemplate(fileName)], fileName))).fileId
  } catch (error) {
    tellFailure(error)
  }
}

function tellFailure(error: unknown): void {
  console.error("[OpenFileDialog] Failed to create new file:", error)
  // Something thrown that is not an Error, or has an empty message, leads to the general text
  // below; the console gets the whole value either way.
  const reason = error instanceof Error ? error.message : ""
  notificationService.error(
    "Create File Failed",
    reason || "Could not create the new file. See console for details.",
  )
}

/** Writes an empty ontology where the user wants it on this computer, and opens it from there. */
async function createLocalFile(onCreated: () => void): Promise<void> {
  // Only a suggestion for the save dialog; the name used afterwards comes from the path that was
  // chosen.
  const defaultName = "my-ontology.owl"
  const fileContent = newOntologyTemplate(defaultName)
  const filePath = await window.desktopBridge?.saveAs(fileContent, defaultName)
  // Without a bridge or a path nothing is announced, and onCreated is not called, so the dialog
  // stays open. Errors are not caught here but by the caller, which passes them to tellFailure.
  if (!filePath) return
  const fileName = fileNameIn(filePath)
  firePageEvent("desktop:file-opened", { fileName, fileContent, filePath, fileSize: fileContent.length })
  onCreated()
}
