/*
 * Hands the text to the VS Code host where there is one, else has the browser download it and
 * reports a failure in an alert.
 */
import { downloadBlob } from "../core/downloadBlob.ts"
import { type CodeFormat, codeViewFileExtensions } from "./codeFormats.ts"

/** Saves the text as it stands as a file. */
export function downloadSource(content: string, format: CodeFormat): void {
  // Colons are not allowed in Windows file names: 03:04:05.678Z becomes 03-04-05-678Z.
  const time = new Date().toISOString().replace(/[:.]/g, "-")
  const filename = `ontology_${time}.${codeViewFileExtensions[format]}`
  if (window.vscode) {
    window.vscode.postMessage({ type: "downloadFile", content, filename, format })
    return
  }
  try {
    downloadBlob(new Blob([content], { type: "text/plain;charset=utf-8" }), filename)
  } catch (error) {
    window.alert(`Download failed: ${(error instanceof Error && error.message) || "Unknown error"}`)
  }
}
