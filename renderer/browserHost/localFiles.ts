/*
 * Brings files from the user's computer, or newly made ones, into a project or into an ontology
 * without one. Picked files and those that waited for a project go through storeFile, as do new
 * files when a project is given; otherwise a new file is uploaded and saved as a plain ontology.
 * Success ends in a fileReady message with the name and project to open. A name that is taken is
 * reported to the page or settled in a dialog before anything is stored.
 */
import { nameTaken, type PageToHostMessage } from "../../protocol/hostMessages.ts"
import { withoutExtension } from "../../protocol/ontologyFiles.ts"
import { apiClient } from "../core/apiClient.ts"
import { apiErrorText } from "../core/apiErrorText.ts"
import { postToPage } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import { type PickedFile, pickOntologyFile, toFile } from "../core/pickOntologyFile.ts"
import { readField } from "../core/readField.ts"
import { failureStatus } from "../core/serverAnswers.ts"
import { uploadFailureText } from "../files/fileUploads.ts"
import { newOntologyTemplate } from "../files/newOntologyTemplate.ts"
import { findStoredFile, refuseTypedName } from "../files/projectFiles.ts"
import { storeProjectFile } from "../files/storeProjectFile.ts"

/** Lets the user pick a file; without a project the page asks which one gets it. */
export async function bridgeOpenLocalFile({
  projectId,
  importMode,
  partition,
}: PageToHostMessage<"openLocalFile">): Promise<void> {
  const file = await pickOntologyFile()
  if (!file || "focusOnly" in file) return
  // With no project the content itself goes to the page, and nothing is stored yet.
  if (!projectId) {
    return postToPage({
      type: "pendingFileUpload",
      ...file,
      ...(importMode !== undefined && { importMode }),
      ...(partition !== undefined && { partition }),
    })
  }
  try {
    // If this check fails, the upload is given up with a notification, unlike in isTaken, which
    // goes on.
    if (await findStoredFile(projectId, file.fileName)) postToPage(nameTaken(projectId, file.fileName))
    else await storeFile(projectId, toFile(file))
  } catch (error) {
    notificationService.error("Upload Failed", uploadFailureText(error))
  }
}

/** Stores the file that has waited for its project. */
export async function bridgeUploadFileToProject({
  projectId,
  fileName,
  fileContent,
  fileSize,
  isBase64 = /^[A-Za-z0-9+/=]+$/.test(fileContent),
}: PageToHostMessage<"uploadFileToProject">): Promise<void> {
  // Unless the message says so, content made up solely of base64 characters is taken as base64. A
  // "<" or a space is enough to make it text, and so is empty content.
  const file: PickedFile = { fileName, fileContent, fileSize, isBase64 }
  try {
    await storeFile(projectId, toFile(file))
  } catch (error) {
    // Nothing was checked beforehand, so a conflict answer is how a taken name shows up here.
    if (failureStatus(error) === 409) return postToPage(nameTaken(projectId, fileName))
    // The page says so and keeps the file for another try.
    postToPage({
      type: "importFailed",
      projectId,
      error: uploadFailureText(error),
      filename: fileName,
    })
  }
}

export async function bridgeCreateNamedFile({
  fileName,
  projectId,
}: PageToHostMessage<"createNewFileWithName">): Promise<void> {
  // Here the page has asked for the name, so a refusal ends the request instead of asking again.
  const refusal = refuseTypedName(fileName)
  if (refusal) window.alert(refusal)
  else await createFile(fileName, projectId)
}

export async function bridgeCreateNewFile({ projectId }: PageToHostMessage<"createNewFile">): Promise<void> {
  const fileName = await askForName(projectId)
  if (fileName) await createFile(fileName, projectId)
  else console.log("[BrowserBridge] The new file was cancelled")
}

async function askForName(projectId: string | undefined): Promise<string | undefined> {
  // The last answer becomes the next proposal, so the user can correct it rather than type it
  // anew.
  for (let proposal = "my-ontology.owl"; ; ) {
    const answer = window.prompt("Enter a name for the new ontology file:", proposal)
    // Cancelling gives null and an emptied field gives "", and both end the dialog. The demand for
    // a name below is therefore met by an answer of blanks.
    if (!answer) return undefined
    const name = answer.trim()
    proposal = answer
    const refusal = name ? refuseTypedName(name) : "File name is required."
    // The rules for names come first, so the server is not asked about a name that is refused
    // anyway. Without a project there is nothing to compare with, and the name is accepted.
    if (refusal) window.alert(refusal)
    else if (!projectId || !(await isTaken(projectId, name))) return name
    else if (
      !window.confirm(
        `A file named "${name}" already exists in this project.\n\nClick OK to choose a different name, or Cancel to abort.`,
      )
    )
      return undefined
  }
}

/** Without an answer the server decides when the file arrives. */
async function isTaken(projectId: string, name: string): Promise<boolean> {
  try {
    return (await findStoredFile(projectId, name)) !== null
  } catch (error) {
    console.warn("[BrowserBridge] The name could not be checked:", error)
    return false
  }
}

async function createFile(fileName: string, projectId: string | undefined): Promise<void> {
  const file = new File([newOntologyTemplate(fileName)], fileName, { type: "application/rdf+xml" })
  // Without a project the file's own name serves as the id, for the loading messages as well as
  // for the upload.
  const ontologyId = projectId ?? withoutExtension(fileName)
  postToPage({ type: "showLoading", projectId: ontologyId })
  try {
    await (projectId ? storeFile(projectId, file) : storePlainOntology(ontologyId, file))
  } catch (error) {
    notificationService.error("Upload Failed", apiErrorText(error, "File creation failed"))
  } finally {
    // Runs after a failure too, with the id that showLoading was given; otherwise the page would
    // go on loading.
    postToPage({ type: "hideLoading", projectId: ontologyId })
  }
}

async function storeFile(projectId: string, file: File): Promise<void> {
  // The page is told the name that storing gave back, which need not be the one sent.
  const { fileId: uploadedFileId, fileName } = await storeProjectFile(projectId, file)
  postToPage({
    type: "fileReady",
    projectId,
    ...(uploadedFileId && { uploadedFileId }),
    uploadedFileName: fileName,
  })
}

/** For somebody who works without projects. The server never replaces an ontology of that name unasked. */
async function storePlainOntology(id: string, file: File): Promise<void> {
  const body = new FormData()
  body.append("file", file, file.name)
  const stored = await apiClient.request("POST /api/ontology/upload/{id}", {
    params: { id },
    query: {},
    body,
  })
  // An answer can arrive with a good status and still be a refusal. Throwing hands it to
  // createFile, which shows the reason.
  if (readField(stored, "success") === false) throw new Error(apiErrorText({ data: stored }, ""))
  // The server may have chosen another id, and saving and opening must both use that one.
  const projectId = stored.projectId ?? id
  // A failed save is logged and swallowed: the upload has succeeded by then, so the file is still
  // opened.
  await apiClient
    .request("POST /api/ontology/save/{shared}", { params: { shared: projectId }, query: {} })
    .then(
      () => notificationService.success("File Created", `${file.name} created and saved to database`),
      error => console.warn("[BrowserBridge] The new file was not saved yet:", error),
    )
  postToPage({ type: "fileReady", projectId, uploadedFileName: file.name })
}
