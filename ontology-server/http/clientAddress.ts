import type { IncomingMessage } from "node:http"

/**
 * Where a request comes from, as far as it tells one sender from another. A proxy on this machine tells for whom it asks; nobody else
 * is believed that.
 */
export function clientAddress({ socket, headers }: IncomingMessage): string {
  const { remoteAddress = "" } = socket
  const isThisMachine = /^(::ffff:)?127\.|^::1$/.test(remoteAddress)
  const forwardedFor = String(headers["x-forwarded-for"] ?? "")
    .split(",")
    .at(-1)
    ?.trim()
  return networkOf((isThisMachine && forwardedFor) || remoteAddress)
}

/** With IPv6 everybody has a whole network of addresses (/64). */
export function networkOf(address: string): string {
  const [, version4] = /^(?:::ffff:)?(\d+\.\d+\.\d+\.\d+)$/i.exec(address) ?? []
  if (version4 || !address.includes(":")) return version4 ?? address
  const [before = "", after] = address.toLowerCase().split("::")
  const groups = (part: string) => part.split(":").filter(group => group !== "")
  const [first, last] = [groups(before), groups(after ?? "")]
  const left = Math.max(0, 8 - first.length - last.length)
  return [...first, ...Array<string>(left).fill("0"), ...last]
    .slice(0, 4)
    .map(group => group.replace(/^0+(?=.)/, ""))
    .join(":")
}
