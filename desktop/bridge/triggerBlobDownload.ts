/** Hands the user a file through a download link. */
export function triggerBlobDownload(content: Blob, filename: string): void {
  const link = document.createElement("a")
  link.href = URL.createObjectURL(content)
  link.download = filename
  document.body.append(link)
  link.click()
  link.remove()
  // The browser reads the data on after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
