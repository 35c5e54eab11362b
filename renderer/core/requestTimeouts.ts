export const defaultRequestTimeoutMs = 600_000
export const longRequestTimeoutMs = 7_200_000

export function isUploadUrl(url: string): boolean {
  return /\/api\/(ontology\/upload\/|projects\/[^/]+\/files)/.test(url)
}

export function isLongOperationUrl(url: string): boolean {
  return ["/merge/analyze", "/merge/execute", "/content-page", "/replace"].some(part => url.includes(part))
}

/** How long a request may take, in milliseconds, by what its address stands for. */
export function requestTimeoutFor(url: string): number {
  return isUploadUrl(url) || isLongOperationUrl(url) ? longRequestTimeoutMs : defaultRequestTimeoutMs
}
