/** What whoever starts a server for a team can say, each with `=` and a value. */
const teamSwitches = [
  "--server.port",
  "--server.address",
  "--kelvarin.data.dir",
  "--kelvarin.desktop.plugins.bundled-dir",
  "--app.page",
  "--app.base-url",
  "--app.email.smtp",
  "--app.email.from",
  "--app.email.enabled",
  "--app.admin.email",
  "--app.storage.limit-gb",
] as const

type Switch = (typeof teamSwitches)[number] | "--kelvarin.desktop.mode" | "--spring.profiles.active"

/** The switches that the server is started with. */
export interface CommandLine {
  /** What follows `name=`; the last one counts. */
  value(name: Switch): string | undefined
  /** From `-Xmx…m`. */
  readonly heapMegabytes: number | undefined
}

const heapSize = /^-Xmx\d+m$/

export function readCommandLine(args: readonly string[]): CommandLine {
  return {
    value: name => args.findLast(argument => argument.startsWith(`${name}=`))?.slice(name.length + 1),
    heapMegabytes: Number(args.find(argument => heapSize.test(argument))?.slice(4, -1)) || undefined,
  }
}

/** Why a command line cannot be what its writer means. The desktop application passes switches that other servers know. */
export function mistakeIn(args: readonly string[]): string | undefined {
  const isKnown = (argument: string) =>
    heapSize.test(argument) || teamSwitches.some(name => argument.startsWith(`${name}=`))
  const unknown = args.find(argument => !isKnown(argument))
  if (unknown === undefined) return undefined
  return `“${unknown}” is no switch of this server. It knows:\n${teamSwitches.map(name => `  ${name}=…`).join("\n")}`
}
