import { spawn } from "node:child_process"
import { accessSync, constants } from "node:fs"
import { mkdtemp, open, readFile, rm } from "node:fs/promises"
import { platform, tmpdir, totalmem } from "node:os"
import { delimiter, join } from "node:path"
import { setImmediate as nextTurn } from "node:timers/promises"
import type { ClassExpression, Individual, Iri, Literal, OwlAxiom } from "../../owl/axioms.ts"
import type { Ontology } from "../../owl/Ontology.ts"
import { readOntology } from "../../owl/readOntology.ts"
import { owl, rdf, rdfs, standardDatatypes, xsd } from "../../owl/vocabulary.ts"
import { functionalWriter } from "../../owl/writeFunctional.ts"
import { mentions } from "../mentions.ts"
import { readValue } from "../rules/dataValues.ts"
import { inclusionsOf } from "../rules/inclusionsOf.ts"
import { aboutProperties, Knowledge } from "../rules/Knowledge.ts"
import { oppositeOf } from "../rules/oppositeOf.ts"
import { MemoryWatch } from "./MemoryWatch.ts"

export interface KoncludeOptions {
  readonly signal?: AbortSignal
  /** Milliseconds of processor time for one call. */
  readonly timeLimit?: number
  /** Told how many of them it took. */
  readonly onEnd?: (used: number) => void
}

const isWindows = platform() === "win32"
const names = isWindows ? ["Konclude.exe"] : ["Konclude", "konclude"]

const callsAtOnce = 3
const usualTimeLimit = 120_000
/** On a busy computer a call may take that much longer than its processor time. One that only waits is ended then. */
const slowest = 4
/** Bytes for all calls together: a quarter of what the computer or the container has. */
const usualMemory = Math.min(totalmem(), process.constrainedMemory() || Number.POSITIVE_INFINITY) / 4
/** Axioms that are written between two looks at what else is to be done. */
const writtenAtOnce = 1000

export class KoncludeError extends Error {
  override readonly name: string = "KoncludeError"
}

/** Now and then it crashes, or thinks for ever; asked in another way it may answer. */
export class NoAnswerError extends KoncludeError {}

/** All calls together took more memory than this computer can spare. */
export class TooMuchMemoryError extends NoAnswerError {}

/**
 * The reasoner `konclude`, a program of its own that knows all of OWL 2 DL. Each call is a process with files in a private
 * folder, since its server mode would listen to the whole network.
 *
 * What it says of a class hierarchy is not reliable: it overlooks conclusions and claims a false one now and then. Asked whether
 * axioms contradict each other it is.
 */
export class Konclude {
  readonly #program: string
  readonly #memory: MemoryWatch
  readonly #waiting: (() => void)[] = []
  #calls = 0
  #running = 0
  /** One after the other once they have taken too much memory together, until all are answered. */
  #atOnce = callsAtOnce

  constructor(program: string, mostMemory = usualMemory) {
    this.#program = program
    this.#memory = new MemoryWatch(mostMemory)
  }

  /** Undefined where it is not installed. */
  static find(path = process.env.PATH ?? ""): Konclude | undefined {
    const programs = path.split(delimiter).flatMap(folder => names.map(name => join(folder, name)))
    const program = programs.find(isProgram)
    return program === undefined ? undefined : new Konclude(program)
  }

  /** Whether something can exist without a contradiction. */
  async isConsistent(axioms: Iterable<OwlAxiom>, options: KoncludeOptions = {}): Promise<boolean> {
    const answer = (await this.#run("consistency", axioms, options)).toString().trim()
    if (answer !== "true" && answer !== "false") throw new NoAnswerError("Konclude gave no answer.")
    return answer === "true"
  }

  /** Its own view of the class hierarchy, and of the classes of individuals: something to start from, not to rely on. */
  async propose(axioms: Iterable<OwlAxiom>, options: KoncludeOptions = {}): Promise<Ontology> {
    const views = ["classification", "realization"] as const
    const texts = await Promise.all(views.map(view => this.#run(view, axioms, options)))
    const [classes, types] = await Promise.all(texts.map(text => readOntology(text, "owlxml")))
    for (const assertion of types!.ontology.axioms()) classes!.ontology.add(assertion)
    return classes!.ontology
  }

  /** What a command writes about an ontology. */
  async #run(
    command: "classification" | "consistency" | "realization",
    axioms: Iterable<OwlAxiom>,
    options: KoncludeOptions,
  ): Promise<Buffer> {
    return this.#inTurn(() =>
      withPrivateFolder(async folder => {
        const input = join(folder, "ontology.ofn")
        const output = join(folder, "answer")
        await writeQuestions(input, axioms, options.signal)
        await this.#start([command, "-w", "2", "-i", input, "-o", output], options)
        return readFile(output)
      }),
    )
  }

  async #inTurn<Answer>(call: () => Promise<Answer>): Promise<Answer> {
    this.#calls++
    try {
      for (;;) {
        while (this.#running >= this.#atOnce) await new Promise<void>(resolve => this.#waiting.push(resolve))
        const isAlone = this.#atOnce === 1
        this.#running++
        try {
          return await call()
        } catch (error) {
          // By itself it may have enough.
          if (isAlone || !(error instanceof TooMuchMemoryError)) throw error
          this.#atOnce = 1
        } finally {
          this.#running--
          this.#waiting.shift()?.()
        }
      }
    } finally {
      if (--this.#calls === 0) this.#atOnce = callsAtOnce
    }
  }

  #start(
    args: readonly string[],
    { signal, timeLimit = usualTimeLimit, onEnd }: KoncludeOptions,
  ): Promise<void> {
    return new Promise((resolve, reject) => {
      signal?.throwIfAborted()
      const shell = isWindows ? [] : ["/bin/sh", "-c", endsWithInput, `${Math.ceil(timeLimit / 1000)}`]
      const [command = "", ...before] = [...shell, this.#program]
      const process = spawn(command, [...before, ...args], {
        stdio: ["pipe", "pipe", "pipe"],
        windowsHide: true,
      })
      let reason: unknown
      let stopWatching: (() => void) | undefined
      let log = ""
      let times = ""
      const start = performance.now()
      process.stderr.on("data", (lines: Buffer) => {
        times += lines.toString()
        if (times.includes("\n")) watch(Number.parseInt(times, 10))
      })
      process.stdout.on("data", (lines: Buffer) => {
        log += lines.toString()
      })
      const end = (why: unknown) => {
        reason = why
        process.stdin.destroy()
        if (isWindows) process.kill()
      }
      const watch = (program = 0) => {
        const tooMuch = new TooMuchMemoryError("Konclude needs more memory than this computer can spare.")
        if (program > 0) stopWatching ??= this.#memory.watch(program, () => end(tooMuch))
      }
      if (isWindows) watch(process.pid)
      const cancel = () => end(signal?.reason)
      const timer = setTimeout(() => end(new NoAnswerError("Konclude took too long.")), timeLimit * slowest)
      signal?.addEventListener("abort", cancel)
      const settle = (error: unknown) => {
        clearTimeout(timer)
        stopWatching?.()
        onEnd?.(processorTime(times) ?? performance.now() - start)
        signal?.removeEventListener("abort", cancel)
        if (error === undefined) resolve()
        else reject(error)
      }
      process.once("error", settle)
      process.once("close", code => {
        if (reason !== undefined || code !== 0)
          settle(reason ?? new NoAnswerError("Konclude ended without an answer."))
        // To what it cannot read it answers as to an empty ontology.
        else if (log.includes("All parsers failed"))
          settle(new KoncludeError("The ontology could not be read by Konclude."))
        else settle(undefined)
      })
    })
  }
}

/** Files in RDF may hold lists without members, which it cannot read. */
const emptyLists: Readonly<Record<string, Iri>> = {
  "ObjectOneOf()": owl("Nothing"),
  "ObjectUnionOf()": owl("Nothing"),
  "ObjectIntersectionOf()": owl("Thing"),
}
const emptyList = /Object\w+Of\(\)/g
/** It overlooks that every value is one of these. */
const anyValue = new RegExp(`DataSomeValuesFrom\\((<[^<> ]+>) <${rdfs("Literal")}>\\)`, "g")

async function writeQuestions(path: string, axioms: Iterable<OwlAxiom>, signal: AbortSignal | undefined) {
  const writer = functionalWriter({ shorten: () => undefined })
  const lineOf = (axiom: OwlAxiom) =>
    `${writer.axiom(axiom)}\n`
      .replace(emptyList, list => `<${emptyLists[list] ?? list}>`)
      .replace(anyValue, "DataMinCardinality(1 $1)")
  const file = await open(path, "w", 0o600)
  try {
    await file.write("Ontology(\n")
    let lines: string[] = []
    const flush = async () => {
      await file.write(lines.join(""))
      lines = []
      await nextTurn()
      signal?.throwIfAborted()
    }
    const ofProperties: OwlAxiom[] = []
    for (const axiom of axioms) {
      const written = asClassAxiom(axiom)
      if (!written || hasMisread(written)) continue
      if (aboutProperties.has(written.type)) ofProperties.push(written)
      else for (const each of withPlainLimits(written)) lines.push(lineOf(each))
      if (lines.length >= writtenAtOnce) await flush()
    }
    const ignored = new Set(new Knowledge(ofProperties).ignored)
    for (const axiom of ofProperties) if (!ignored.has(axiom)) lines.push(lineOf(axiom))
    lines.push(")\n")
    await flush()
  } finally {
    await file.close()
  }
}

/** One list after the other; can be gone through again and again. */
export function joined(...lists: readonly Iterable<OwlAxiom>[]): Iterable<OwlAxiom> {
  return {
    *[Symbol.iterator]() {
      for (const list of lists) yield* list
    },
  }
}

/** The folder goes with this server, however that ends: nobody else would remove the copy of an ontology. */
async function withPrivateFolder<Answer>(work: (folder: string) => Promise<Answer>): Promise<Answer> {
  const folder = await mkdtemp(join(tmpdir(), "reasoning-"))
  const remove = 'while read -r line; do :; done; rm -rf "$0"'
  const keeper = isWindows
    ? undefined
    : spawn("/bin/sh", ["-c", remove, folder], { stdio: ["pipe", "ignore", "ignore"], detached: true })
  keeper?.on("error", () => {}) // Then it is only removed here.
  try {
    return await work(folder)
  } finally {
    await rm(folder, { recursive: true, force: true })
    keeper?.stdin.end()
  }
}

/**
 * Runs a program until it ends or the input does. The input ends with this server, however that ends: a program that hangs
 * must not outlive it. The program may take so many seconds of processor time as the first argument says. Its number is told at the
 * beginning, what it took at the end. Where the system runs out of memory, it ends this program first and not the user's others.
 */
const endsWithInput = `
  exec 3<&0
  { ulimit -t "$0"; echo 1000 >/proc/self/oom_score_adj; exec "$@" 3<&-; } 2>/dev/null &
  program=$!
  echo $program >&2
  { while read -r line; do :; done <&3; kill -9 $program; } 2>/dev/null &
  wait $program
  code=$?
  kill $! 2>/dev/null
  times >&2
  exit $code`

/** Milliseconds of a shell's programs, which the last line tells as in "0m1.25s 0m0.10s"; a line "Killed" may stand before. */
function processorTime(times: string): number | undefined {
  const parts = [...(times.trimEnd().split("\n").at(-1) ?? "").matchAll(/(\d+)m([\d.]+)s/g)]
  if (parts.length === 0) return undefined
  return parts.reduce((sum, [, minutes, seconds]) => sum + (Number(minutes) * 60 + Number(seconds)) * 1000, 0)
}

/**
 * Whether Konclude takes an axiom into account that our engine cannot take in. From chains that run in circles, which OWL 2 DL does
 * not allow, it concludes false things; it gets only those that our engine knows.
 */
export function isKnownToKonclude(axiom: OwlAxiom): boolean {
  return (
    axiom.type !== "SubPropertyChainOf" &&
    axiom.type !== "DisjointDataProperties" &&
    asClassAxiom(axiom) !== undefined &&
    !hasUnknownValues(axiom)
  )
}

/** It takes each of them for all numbers or all points in time, and then sees contradictions where there are none. */
const misreadRanges: ReadonlySet<Iri> = new Set([
  ...(
    "decimal nonNegativeInteger positiveInteger nonPositiveInteger negativeInteger long int short byte " +
    "unsignedLong unsignedInt unsignedShort unsignedByte dateTimeStamp"
  )
    .split(" ")
    .map(xsd),
  owl("real"),
])
/** Datatypes whose values it tells apart. */
const knownDatatypes: ReadonlySet<Iri> = new Set([
  ...["string", "integer", "dateTime", "anyURI"].map(xsd),
  rdfs("Literal"),
  rdf("langString"),
  ...misreadRanges,
])
const unknownDatatypes = new Set(standardDatatypes.filter(datatype => !knownDatatypes.has(datatype)))
const unknownFacets = new Set([xsd("pattern"), rdf("langRange")])

/** Whether an axiom or a part of it speaks of data values that Konclude mixes up or cannot count. */
function hasUnknownValues(part: unknown): boolean {
  if (typeof part === "string")
    return unknownDatatypes.has(part) || unknownFacets.has(part) || misreadRanges.has(part)
  if (typeof part !== "object" || part === null) return false
  if (isLiteral(part)) return unknownDatatypes.has(part.datatype) || isMisread(part) || isMalformed(part)
  const isCount =
    "type" in part &&
    "cardinality" in part &&
    /^Data(Min|Exact)/.test(String(part.type)) &&
    Number(part.cardinality) > 1
  const isRange = "facets" in part && Array.isArray(part.facets) && part.facets.length > 1
  return isCount || isRange || isMisread(part) || Object.values(part).some(hasUnknownValues)
}

function isLiteral(part: object): part is { readonly value: string; readonly datatype: Iri } {
  return "datatype" in part && "value" in part
}

/** It sees no contradiction in "old" as an age. */
function isMalformed(literal: Literal & { readonly datatype: Iri }): boolean {
  return knownDatatypes.has(literal.datatype) && readValue(literal) === undefined
}

/** It takes 1.5 for an integer, and all fractions of an enumeration for one value. */
function isMisread(part: object): boolean {
  if (isLiteral(part)) return fractional.has(part.datatype) && /\.\d*[1-9]|\//.test(part.value)
  return (
    "type" in part &&
    part.type === "DataOneOf" &&
    "values" in part &&
    Array.isArray(part.values) &&
    part.values.length > 1 &&
    part.values.some(({ value }) => /[./]/.test(String(value)) && Number.isFinite(Number.parseFloat(value)))
  )
}

const fractional: ReadonlySet<Iri> = new Set([xsd("decimal"), owl("rational")])

function hasMisread(part: unknown): boolean {
  if (typeof part === "string") return misreadRanges.has(part)
  if (typeof part !== "object" || part === null) return false
  return isMisread(part) || (!isLiteral(part) && Object.values(part).some(hasMisread))
}

/**
 * What individuals are said to be and do, said of classes with one member: as assertions some of it makes Konclude think
 * for ever. Undefined for what it ignores anyway.
 */
function asClassAxiom({ annotations: _, ...axiom }: OwlAxiom): OwlAxiom | undefined {
  const classesOf = (individuals: readonly Individual[]) => individuals.map(only)
  const about = (individual: Individual, superClass: ClassExpression): OwlAxiom => ({
    type: "SubClassOf",
    subClass: only(individual),
    superClass,
  })
  switch (axiom.type) {
    case "HasKey":
    case "DatatypeDefinition":
    case "Rule":
      return undefined
    case "ClassAssertion":
      return about(axiom.individual, axiom.class)
    case "SameIndividual":
      return { type: "EquivalentClasses", classes: classesOf(axiom.individuals) }
    case "DifferentIndividuals":
      return { type: "DisjointClasses", classes: classesOf(axiom.individuals) }
    case "ObjectPropertyAssertion":
    case "NegativeObjectPropertyAssertion": {
      const { property, subject, target } = axiom
      const related: ClassExpression = { type: "ObjectHasValue", property, value: nameOf(target) }
      return about(subject, axiom.type === "ObjectPropertyAssertion" ? related : not(related))
    }
    case "DataPropertyAssertion":
    case "NegativeDataPropertyAssertion": {
      const { property, subject, value } = axiom
      const related: ClassExpression = { type: "DataHasValue", property, value }
      return about(subject, axiom.type === "DataPropertyAssertion" ? related : not(related))
    }
    default:
      return axiom
  }
}

const limits: ReadonlySet<string> = new Set(["ObjectMaxCardinality", "ObjectExactCardinality"])

/**
 * From "what has at most one … is a …" Konclude now and then concludes too much, but not when it is put the other way round. So it does
 * from "not at most one", but not from "at least two".
 */
function withPlainLimits(axiom: OwlAxiom): readonly OwlAxiom[] {
  const inclusions = mentions(axiom, limits) ? inclusionsOf(axiom) : undefined
  if (!inclusions) return [axiom]
  return inclusions.map(([lower, upper]) => {
    const affirmed = oppositeOf(oppositeOf(upper))
    return mentions(lower, limits)
      ? {
          type: "SubClassOf",
          subClass: owl("Thing"),
          superClass: { type: "ObjectUnionOf", operands: [oppositeOf(lower), affirmed] },
        }
      : { type: "SubClassOf", subClass: lower, superClass: affirmed }
  })
}

function only(individual: Individual): ClassExpression {
  return { type: "ObjectOneOf", individuals: [nameOf(individual)] }
}

/** Only named individuals may stand in a class. */
function nameOf(individual: Individual): Iri {
  return individual.replace(/^_:/, "urn:anonymous:")
}

function not(operand: ClassExpression): ClassExpression {
  return { type: "ObjectComplementOf", operand }
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
