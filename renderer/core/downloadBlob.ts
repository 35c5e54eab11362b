/** Saves content as a file through the browser's own download. */
export function downloadBlob(content: Blob | string, fileName: string): void {
  const blob = content instanceof Blob ? content : new Blob([content], { type: "application/octet-stream" })
  const link = document.createElement("a")
  link.href = URL.createObjectURL(blob)
  link.download = fileName
  document.body.append(link)
  link.click()
  link.remove()
  // The browser reads the data on after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
