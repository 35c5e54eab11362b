/** The switches that the server is started with. */
export interface CommandLine {
  /** What follows `name=`; the last one counts. */
  value(name: string): string | undefined
  /** From `-Xmx…m`. */
  readonly heapMegabytes: number | undefined
}

export function readCommandLine(args: readonly string[]): CommandLine {
  return {
    value: name => args.findLast(argument => argument.startsWith(`${name}=`))?.slice(name.length + 1),
    heapMegabytes: Number(args.find(argument => /^-Xmx\d+m$/.test(argument))?.slice(4, -1)) || undefined,
  }
}
