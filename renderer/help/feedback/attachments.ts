/**
 * Decides which files can go with a report and builds the short strings from which their tiles are
 * drawn. Endings are compared in lower case and stand beside the MIME type, because a browser can
 * leave the type empty. A preview string is either an image's data URL or a mark with a colon; a
 * video's holds an object URL, which the caller has to hand back for release.
 */
const documents = [".pdf", ".doc", ".docx"]
const images = [".jpg", ".jpeg", ".png", ".gif", ".bmp", ".svg", ".webp"]
const videoAttachmentExtensions = [".mp4", ".webm", ".ogg", ".mov", ".m4v"]
const textAttachmentExtensions = [".txt", ".log", ".owl", ".ttl", ".rdf"]
const supportedAttachmentExtensions = [
  ...images,
  ...documents,
  ...textAttachmentExtensions,
  ...videoAttachmentExtensions,
]
const supportedAttachmentMimePrefixes = [
  "image/",
  "video/",
  "application/pdf",
  "application/msword",
  "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  "text/",
  "application/rdf+xml",
  "application/x-turtle",
]

export const attachmentAcceptList =
  "image/*,video/*,.mp4,.webm,.ogg,.mov,.m4v,.pdf,.doc,.docx,.txt,.log,.owl,.ttl,.rdf"
export const attachmentFormatsHint = "JPG, PNG, MP4, WEBM, MOV, PDF, DOC, DOCX, TXT, .log, .owl, .ttl, .rdf"

const attachmentTextPreviewLength = 500
/** No letter takes more than four bytes. An ontology can be larger than the page's memory. */
const excerptBytes = attachmentTextPreviewLength * 4

export function hasEnding(file: File, endings: readonly string[]): boolean {
  const name = file.name.toLowerCase()
  return endings.some(ending => name.endsWith(ending))
}

export function unsupportedAttachments(files: readonly File[]): readonly File[] {
  const isKnownType = ({ type }: File) =>
    supportedAttachmentMimePrefixes.some(prefix => type.toLowerCase().startsWith(prefix))
  // Either sign is enough: REPORT.PDF without a type passes by its ending, and a text/csv file by
  // its type.
  return files.filter(file => !hasEnding(file, supportedAttachmentExtensions) && !isKnownType(file))
}

export function isVideoAttachment(file: File): boolean {
  return file.type.startsWith("video/") || hasEnding(file, videoAttachmentExtensions)
}

/** What a tile shows: the image's address, or a word and a colon before what it is; undefined for an icon. */
export async function buildAttachmentPreview(file: File): Promise<string | undefined> {
  try {
    if (file.type.startsWith("image/")) return await read(file, "readAsDataURL")
    if (isVideoAttachment(file)) return `video:${URL.createObjectURL(file)}`
    if (hasEnding(file, textAttachmentExtensions)) {
      // Cut before reading, so at most 2000 bytes are loaded however large the file is; the result
      // is then cut to 500.
      const text = await read(file.slice(0, excerptBytes), "readAsText")
      return `text:${text.slice(0, attachmentTextPreviewLength)}`
    }
  } catch {
    // It is sent all the same.
    return undefined
  }
  if (hasEnding(file, [".pdf"])) return "pdf:preview"
  return hasEnding(file, [".doc", ".docx"]) ? "word:preview" : undefined
}

export function releaseAttachmentPreview(preview: string): void {
  // The other previews hold no browser resource, so any preview can be passed here.
  if (preview.startsWith("video:")) URL.revokeObjectURL(preview.slice("video:".length))
}

function read(content: Blob, as: "readAsDataURL" | "readAsText"): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    // Started only after both handlers are in place.
    reader[as](content)
  })
}
