import type { ServerResponse } from "node:http"

/** The head of an answer that is a text file to be kept; its content follows. */
export function startFile(
  response: ServerResponse,
  { fileName, mediaType }: { readonly fileName: string; readonly mediaType: string },
  size: number,
): void {
  const plainName = fileName.replace(/[^\w.() -]/g, "_")
  response.writeHead(200, {
    "Content-Type": `${mediaType}; charset=utf-8`,
    "Content-Length": size,
    "Content-Disposition": `attachment; filename="${plainName}"; filename*=UTF-8''${encodeURIComponent(fileName)}`,
    "Cache-Control": "no-store",
  })
}
