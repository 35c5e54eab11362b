import { basename, delimiter } from "node:path"

/** A command line as the desktop process writes it for a Java runtime. */
export interface CommandLine {
  /** The program archive: after `-jar`, or in the class path after `-cp`. */
  readonly archive: string | undefined
  /** What follows `name=`; the last one counts. */
  value(name: string): string | undefined
  /** The argument after `name`. */
  after(name: string): string | undefined
  has(argument: string): boolean
  /** From `-Xmx…m`. */
  readonly heapMegabytes: number | undefined
}

const programs = ["quendle.jar", "ambrith.jar", "fuseki-server.jar"]

export function readCommandLine(args: readonly string[]): CommandLine {
  const after = (name: string) => (args.includes(name) ? args[args.indexOf(name) + 1] : undefined)
  const classPath = after("-cp")?.split(delimiter) ?? []
  return {
    archive: after("-jar") ?? classPath.find(path => programs.includes(basename(path))),
    value: name => args.findLast(argument => argument.startsWith(`${name}=`))?.slice(name.length + 1),
    after,
    has: argument => args.includes(argument),
    heapMegabytes: Number(args.find(argument => /^-Xmx\d+m$/.test(argument))?.slice(4, -1)) || undefined,
  }
}
