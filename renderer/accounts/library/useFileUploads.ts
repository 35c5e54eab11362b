import { useRef, useState } from "react"
import type { UploadProgress } from "../../core/apiClient.ts"
import { notificationService } from "../../core/notificationService.ts"
import { estimateImportTime } from "../../files/fileImports.ts"
import { largeFile, refuseFile, slowFile, takenNameText, uploadFailureText } from "../../files/fileUploads.ts"
import { newOntologyTemplate } from "../../files/newOntologyTemplate.ts"
import { findStoredFile, formatFileSize } from "../../files/projectFiles.ts"
import { freeCopyName, replaceStoredFile, storeProjectFile } from "../../files/storeProjectFile.ts"
import { useIsShown } from "../../ui/useIsShown.ts"
import type { ShowLibraryNotice } from "./useLibraryNotice.ts"

/** The file on its way to the server. */
export interface RunningUpload {
  readonly fileName: string
  /** Null while it is not known. */
  readonly percent: number | null
  /** How long the import of a large file will take. */
  readonly estimate?: string | undefined
  /** Files that come after this one. */
  readonly waiting: number
}

/** A file that is not in the project, and why. */
export interface UploadProblem {
  readonly fileName: string
  readonly reason: string
  /** Kept when another try may help. */
  readonly file?: File | undefined
  /** The project has a file of this name. */
  readonly isTaken?: boolean
}

/** What is to become of a file whose name is taken. */
export type TakenNameChoice = "replace" | "keep both"

/** Stores files in the project, one after the other. */
export function useFileUploads({
  projectId,
  showLibraryNotice,
  onStored,
  refusedBefore,
}: {
  readonly projectId: string
  readonly showLibraryNotice: ShowLibraryNotice
  /** Told of every file that has arrived, with its id when the server gave one. */
  readonly onStored: (fileId: string | undefined) => void
  /** A file that did not get here while the user was elsewhere. */
  readonly refusedBefore?: UploadProblem | undefined
}) {
  const [upload, setUpload] = useState<RunningUpload | null>(null)
  const [problems, setProblems] = useState<readonly UploadProblem[]>(refusedBefore ? [refusedBefore] : [])
  const line = useRef<File[]>([])
  const [createdHere] = useState(() => new WeakSet<File>())
  const [choices] = useState(() => new WeakMap<File, TakenNameChoice>())
  const isShown = useIsShown()

  const reportProblem = (problem: UploadProblem) => {
    if (isShown.current) setProblems(shown => [...withoutFile(shown, problem.fileName), problem])
    else notificationService.error(`${problem.fileName} was not uploaded`, problem.reason)
  }

  /** `replaces` is the id of the stored file whose place it takes. */
  const uploadProjectFile = async (
    file: File,
    { name, isNameFree, replaces }: { name: string; isNameFree: boolean; replaces: string | undefined },
  ) => {
    const { size } = file
    const isLarge = size > largeFile
    const estimate = size > slowFile ? `${formatFileSize(size)} — ${estimateImportTime(size)}` : undefined
    const showPercent = (percent: number) =>
      setUpload({ fileName: name, percent, estimate, waiting: line.current.length - 1 })
    if (isLarge) showLibraryNotice(`Processing large file: ${name}...`, "success")
    showPercent(10)

    const onUploadProgress = ({ loaded, total }: UploadProgress) => {
      if (total) showPercent(10 + Math.round((loaded / total) * 90))
    }
    try {
      if (replaces !== undefined) {
        await replaceStoredFile(projectId, replaces, file, { onUploadProgress })
        showLibraryNotice(`"${name}" was replaced. Undo in the editor takes that back.`, "success")
        return onStored(replaces)
      }
      const { fileId } = await storeProjectFile(projectId, file, { name, isNameFree, onUploadProgress })
      showLibraryNotice(
        // Whether it can be read is seen later.
        isLarge
          ? `Large file "${name}" uploaded. Processing in background...`
          : `File "${name}" ${createdHere.has(file) ? "created" : "uploaded"}`,
        "success",
      )
      onStored(fileId)
    } catch (failure) {
      reportProblem({ fileName: file.name, reason: uploadFailureText(failure), file })
    }
  }

  const checkAndUploadFile = async (file: File) => {
    const refusal = refuseFile(file)
    if (refusal) return reportProblem({ fileName: file.name, reason: refusal })
    let { name } = file
    let replaces: string | undefined
    let isNameFree = false
    try {
      const taken = await findStoredFile(projectId, name)
      const choice = choices.get(file)
      if (taken && !choice) {
        const isTaken = taken.id !== undefined
        return reportProblem({ fileName: name, reason: takenNameText(taken), file, isTaken })
      }
      if (taken && choice === "replace") replaces = taken.id
      else if (taken) name = await freeCopyName(projectId, name)
      isNameFree = replaces === undefined
    } catch {
      // The server refuses a taken name as well; it never replaces a stored file.
      showLibraryNotice("Unable to check for duplicates. Proceeding with upload...", "error")
    }
    await uploadProjectFile(file, { name, isNameFree, replaces })
  }

  /** Adds files to the line. */
  const uploadFiles = async (files: Iterable<File>) => {
    const isRunning = line.current.length > 0
    line.current.push(...files)
    if (isRunning) return
    while (line.current[0]) {
      const file = line.current[0]
      setProblems(shown => withoutFile(shown, file.name))
      setUpload({ fileName: file.name, percent: 0, waiting: line.current.length - 1 })
      await checkAndUploadFile(file)
      line.current.shift()
    }
    setUpload(null)
  }

  /** Adds an empty ontology. */
  const createFile = (name: string) => {
    const file = new File([newOntologyTemplate(name)], name, { type: "application/rdf+xml" })
    createdHere.add(file)
    void uploadFiles([file])
  }

  return {
    upload,
    problems,
    uploadFiles,
    settleTakenName(file: File, choice: TakenNameChoice) {
      choices.set(file, choice)
      void uploadFiles([file])
    },
    createFile,
    reportProblem,
    dismissProblem: (fileName: string) => setProblems(shown => withoutFile(shown, fileName)),
    dismissProblems: () => setProblems([]),
  }
}

function withoutFile(problems: readonly UploadProblem[], fileName: string): readonly UploadProblem[] {
  return problems.filter(problem => problem.fileName !== fileName)
}
