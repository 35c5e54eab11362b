const names = /^(127\.0\.0\.1|localhost|\[::1\])(:\d+)?$/i

/** Whether the host of a request names this machine. Any other name that leads here is a trick of a web site. */
export function isThisMachine(host = ""): boolean {
  return names.test(host)
}
