/** Saves content as a file through the browser's own download. */
export function downloadBlob(content: Blob | string, fileName: string): void {
  const blob = content instanceof Blob ? content : new Blob([content], { type: "application/octet-stream" })
  const url = URL.createObjectURL(blob)
  const link = document.createElement("a")
  link.href = url
  link.download = fileName
  document.body.append(link)
  link.click()
  link.remove()
  URL.revokeObjectURL(url)
}
