import { uploadExtensions } from "../../protocol/ontologyFiles.ts"
import type { FocusFilePayload } from "../../protocol/records.ts"
import { arrayBufferToBase64, isDesktopApp } from "./hostEnvironment.ts"

/** Where a file of this computer lies, and what told its content from any other; only the desktop knows. */
export interface FileOrigin {
  readonly filePath?: string | undefined
  readonly sign?: string | undefined
}

/** A local file that the user chose. */
export interface PickedFile extends FileOrigin {
  readonly fileName: string
  /** The text, or the bytes in base64 when `isBase64` is set. */
  readonly fileContent: string
  readonly fileSize: number
  readonly isBase64?: boolean
}

/** The file-system picker that some browsers offer. */
declare global {
  interface Window {
    showOpenFilePicker?: (options: {
      readonly types: readonly { description: string; accept: Record<string, readonly string[]> }[]
    }) => Promise<readonly FileSystemFileHandle[]>
  }
}

const endings = uploadExtensions.map(extension => `.${extension}` as const)

/** Lets the user choose an ontology file; null when they choose none. */
export async function pickOntologyFile(): Promise<PickedFile | FocusFilePayload | null> {
  if (isDesktopApp()) return (await window.desktopBridge?.openFile()) ?? null
  const file = window.showOpenFilePicker ? await pickFromFileSystem() : await pickWithInput()
  return file && readPickedFile(file)
}

async function pickFromFileSystem(): Promise<File | null> {
  try {
    const accept = { "application/octet-stream": endings, "application/zip": [".zip"] }
    const handles = await window.showOpenFilePicker?.({ types: [{ description: "Ontology Files", accept }] })
    return (await handles?.[0]?.getFile()) ?? null
  } catch (error) {
    const reason = error instanceof DOMException ? error.name : ""
    if (reason === "AbortError") return null
    // A page in a frame of another site gets no picker of the system's.
    if (reason === "SecurityError") return pickWithInput()
    throw error
  }
}

function pickWithInput(): Promise<File | null> {
  return new Promise(resolve => {
    const input = document.createElement("input")
    input.type = "file"
    input.accept = endings.join(",")
    input.hidden = true
    const finish = () => {
      input.remove()
      resolve(input.files?.[0] ?? null)
    }
    input.addEventListener("change", finish)
    input.addEventListener("cancel", finish)
    document.body.append(input)
    input.click()
  })
}

/** Text where the bytes are UTF-8; else the bytes themselves, so that no letter is lost. */
export async function readPickedFile(file: File): Promise<PickedFile> {
  const bytes = await file.arrayBuffer()
  const text = file.name.toLowerCase().endsWith(".zip") ? null : decodeUtf8(bytes)
  return {
    fileName: file.name,
    fileSize: file.size,
    ...(text === null ? { fileContent: arrayBufferToBase64(bytes), isBase64: true } : { fileContent: text }),
  }
}

const origins = new WeakMap<File, FileOrigin>()

/** The way back, for sending a picked file like any other. */
export function toFile({ fileName, fileContent, isBase64, filePath, sign }: PickedFile): File {
  const content = isBase64 ? Uint8Array.from(atob(fileContent), byte => byte.charCodeAt(0)) : fileContent
  const file = new File([content], fileName)
  origins.set(file, { filePath, sign })
  return file
}

export function originOf(file: File): FileOrigin {
  return origins.get(file) ?? { filePath: window.desktopBridge?.getPathForFile?.(file) }
}

function decodeUtf8(bytes: ArrayBuffer): string | null {
  try {
    return new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes)
  } catch {
    return null
  }
}
