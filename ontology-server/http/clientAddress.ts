import type { IncomingMessage } from "node:http"

/** Where a request comes from. A proxy on this machine tells for whom it asks; nobody else is believed that. */
export function clientAddress({ socket, headers }: IncomingMessage): string {
  const { remoteAddress = "" } = socket
  const isThisMachine = /^(::ffff:)?127\.|^::1$/.test(remoteAddress)
  const forwardedFor = String(headers["x-forwarded-for"] ?? "")
    .split(",")
    .at(-1)
    ?.trim()
  return (isThisMachine && forwardedFor) || remoteAddress
}
