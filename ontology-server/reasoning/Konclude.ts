import { spawn } from "node:child_process"
import { accessSync, constants } from "node:fs"
import { mkdtemp, open, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { delimiter, join } from "node:path"
import { setImmediate as nextTurn } from "node:timers/promises"
import type { ClassExpression, Individual, Iri, OwlAxiom } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { readOntology } from "../owl/readOntology.ts"
import { owl } from "../owl/vocabulary.ts"
import { functionalWriter } from "../owl/writeFunctional.ts"
import { contradictionOf } from "./contradictionOf.ts"
import { inclusionsOf } from "./inclusionsOf.ts"
import { aboutProperties, Knowledge } from "./Knowledge.ts"
import { mentions } from "./mentions.ts"
import { oppositeOf } from "./oppositeOf.ts"

export interface KoncludeOptions {
  readonly signal?: AbortSignal
  /** Milliseconds for one call. */
  readonly timeLimit?: number
}

/** Konclude compares all questions of a call with each other. */
const mostQuestions = 150
const callsAtOnce = 3
/** For questions that come together; some of them can still be asked singly. */
const shortTimeLimit = 20_000
const mostSingly = 500
const usualTimeLimit = 120_000
/** Axioms that are written between two looks at what else is to be done. */
const writtenAtOnce = 1000

export class KoncludeError extends Error {
  override readonly name: string = "KoncludeError"
}

class TimeoutError extends KoncludeError {}

/**
 * The reasoner `konclude`, a program of its own that knows all of OWL 2 DL. Each call is a process with files in a private
 * folder, since its server mode would listen to the whole network.
 *
 * What it says of a whole ontology is not reliable: it overlooks conclusions and claims a false one now and then. Asked
 * whether there can be an exception to a statement it is, so `confirm` is the answer to trust.
 */
export class Konclude {
  readonly #program: string
  /** Some small ontologies keep it at the classes for ever, but not at a single contradiction. */
  readonly #endless = new WeakSet<Iterable<OwlAxiom>>()

  constructor(program: string) {
    this.#program = program
  }

  /** Undefined where it is not installed. */
  static find(path = process.env.PATH ?? ""): Konclude | undefined {
    const programs = path
      .split(delimiter)
      .flatMap(folder => ["Konclude", "konclude"].map(name => join(folder, name)))
    const program = programs.find(isProgram)
    return program === undefined ? undefined : new Konclude(program)
  }

  /** For each statement whether it follows; undefined for kinds of statements that cannot be asked about. */
  async confirm(
    axioms: Iterable<OwlAxiom>,
    statements: readonly OwlAxiom[],
    options: KoncludeOptions = {},
  ): Promise<(boolean | undefined)[]> {
    const [only, ...others] = statements
    if (only && others.length === 0) return [await this.#refutes(axioms, only, options)]
    const answers = await inGroups(statements, mostQuestions, async group => {
      if (this.#endless.has(axioms)) return group.map(() => true)
      return this.#confirm(axioms, group, { timeLimit: shortTimeLimit, ...options }).catch(error => {
        if (!(error instanceof TimeoutError)) throw error
        this.#endless.add(axioms)
        return group.map(() => true)
      })
    })
    const doubtful = statements.filter((_, index) => answers[index])
    if (doubtful.length > mostSingly) throw new KoncludeError("Konclude was asked too much.")
    // Now and then it says yes for no reason.
    const checked = await inGroups(doubtful, 1, ([each]) =>
      Promise.all(each ? [this.#refutes(axioms, each, options)] : []),
    )
    return answers.map(answer => (answer ? checked.shift() : answer))
  }

  /** Whether nobody can be an exception to the statement. */
  async #refutes(axioms: Iterable<OwlAxiom>, statement: OwlAxiom, options: KoncludeOptions) {
    const contradiction = contradictionOf(statement, "")
    if (!contradiction) return undefined
    for (const exception of contradiction.classes) {
      const claim: OwlAxiom = {
        type: "ClassAssertion",
        class: exception,
        individual: "urn:question:exception",
      }
      const answer = await this.#run("consistency", joined(axioms, contradiction.axioms, [claim]), options)
      if (answer.toString().trim() !== "false") return false
    }
    return true
  }

  async #confirm(axioms: Iterable<OwlAxiom>, statements: readonly OwlAxiom[], options: KoncludeOptions) {
    const questions: OwlAxiom[] = [
      question("control", { type: "ObjectIntersectionOf", operands: [control, notControl] }),
    ]
    const names = statements.map((statement, number) => {
      const contradiction = contradictionOf(statement, `${number}`)
      if (!contradiction) return undefined
      questions.push(...contradiction.axioms)
      return contradiction.classes.map((expression, part) => {
        const name = `${number}-${part}`
        questions.push(question(name, expression))
        return nameOfQuestion(name)
      })
    })
    const found = await this.classify(joined(axioms, questions), options)
    const empty = new Set(
      found.find("EquivalentClasses", "classes", owl("Nothing")).flatMap(({ classes }) => classes),
    )
    // A file that it cannot read is an empty ontology to it.
    if (!empty.has(nameOfQuestion("control")))
      throw new KoncludeError("The ontology could not be read by Konclude.")
    return names.map(parts => parts?.every(name => empty.has(name)))
  }

  /** Its own view of the class hierarchy: something to start from, not to rely on. */
  async classify(axioms: Iterable<OwlAxiom>, options: KoncludeOptions = {}): Promise<Ontology> {
    return (await readOntology(await this.#run("classification", axioms, options), "owlxml")).ontology
  }

  /** What a command writes about an ontology. */
  async #run(
    command: "classification" | "consistency",
    axioms: Iterable<OwlAxiom>,
    options: KoncludeOptions,
  ): Promise<Buffer> {
    const folder = await mkdtemp(join(tmpdir(), "reasoning-"))
    try {
      const input = join(folder, "ontology.ofn")
      const output = join(folder, "answer")
      await writeQuestions(input, axioms, options.signal)
      await this.#start([command, "-w", "2", "-i", input, "-o", output], options)
      return await readFile(output)
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }

  #start(args: readonly string[], { signal, timeLimit = usualTimeLimit }: KoncludeOptions): Promise<void> {
    return new Promise((resolve, reject) => {
      signal?.throwIfAborted()
      const process = spawn("/bin/sh", ["-c", endsWithInput, "sh", this.#program, ...args], {
        stdio: ["pipe", "ignore", "ignore"],
      })
      let reason: unknown
      const end = (why: unknown) => {
        reason = why
        process.stdin.destroy()
      }
      const cancel = () => end(signal?.reason)
      const timer = setTimeout(() => end(new TimeoutError("Konclude took too long.")), timeLimit)
      signal?.addEventListener("abort", cancel)
      const settle = (error: unknown) => {
        clearTimeout(timer)
        signal?.removeEventListener("abort", cancel)
        if (error === undefined) resolve()
        else reject(error)
      }
      process.once("error", settle)
      process.once("close", code =>
        settle(reason ?? (code === 0 ? undefined : new KoncludeError("Konclude ended without an answer."))),
      )
    })
  }
}

const control = nameOfQuestion("controlled")
const notControl: ClassExpression = { type: "ObjectComplementOf", operand: control }

function nameOfQuestion(name: string): Iri {
  return `urn:question:class-${name}`
}

/** Said to be the same as the expression: of a class that only lies below it, Konclude overlooks more. */
function question(name: string, expression: ClassExpression): OwlAxiom {
  return { type: "EquivalentClasses", classes: [nameOfQuestion(name), expression] }
}

async function writeQuestions(path: string, axioms: Iterable<OwlAxiom>, signal: AbortSignal | undefined) {
  const writer = functionalWriter({ shorten: () => undefined })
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
      if (!written) continue
      if (aboutProperties.has(written.type)) ofProperties.push(written)
      else for (const each of withoutLimitsBelow(written)) lines.push(`${writer.axiom(each)}\n`)
      if (lines.length >= writtenAtOnce) await flush()
    }
    const { outside } = new Knowledge(ofProperties)
    for (const axiom of ofProperties)
      if (isKnownToKonclude(axiom) || !outside.includes(axiom)) lines.push(`${writer.axiom(axiom)}\n`)
    lines.push(")\n")
    await flush()
  } finally {
    await file.close()
  }
}

/** Works on some items at a time, with several calls at once; gives the answers in order. */
async function inGroups<Item, Answer>(
  items: readonly Item[],
  size: number,
  work: (group: readonly Item[]) => Promise<readonly Answer[]>,
): Promise<Answer[]> {
  const answers: Answer[] = []
  for (let start = 0; start < items.length; start += size * callsAtOnce) {
    const groups = Array.from({ length: callsAtOnce }, (_, index) =>
      items.slice(start + index * size, start + (index + 1) * size),
    )
    answers.push(...(await Promise.all(groups.filter(group => group.length > 0).map(work))).flat())
  }
  return answers
}

/** One list after the other; can be gone through again and again. */
export function joined(...lists: readonly Iterable<OwlAxiom>[]): Iterable<OwlAxiom> {
  return {
    *[Symbol.iterator]() {
      for (const list of lists) yield* list
    },
  }
}

/**
 * Runs a program until it ends or the input does. The input ends with this server, however that ends: a program that hangs
 * must not outlive it.
 */
const endsWithInput = `
  exec 3<&0
  "$@" 3<&- &
  program=$!
  { while read -r line; do :; done <&3; kill -9 $program; } 2>/dev/null &
  wait $program
  code=$?
  kill $! 2>/dev/null
  exit $code`

/**
 * Whether Konclude takes an axiom into account that our engine cannot take in. From chains that run in circles, which OWL 2 DL does
 * not allow, it concludes false things; it gets only those that our engine knows.
 */
export function isKnownToKonclude(axiom: OwlAxiom): boolean {
  return axiom.type !== "SubPropertyChainOf" && asClassAxiom(axiom) !== undefined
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
      const related: ClassExpression = { type: "ObjectSomeValuesFrom", property, filler: only(target) }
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

/** From "what has at most one … is a …" Konclude now and then concludes too much, but not when it is put the other way round. */
function withoutLimitsBelow(axiom: OwlAxiom): readonly OwlAxiom[] {
  const inclusions = mentions(axiom, limits) ? inclusionsOf(axiom) : undefined
  if (!inclusions?.some(([lower]) => mentions(lower, limits))) return [axiom]
  return inclusions.map(([lower, upper]) =>
    mentions(lower, limits)
      ? {
          type: "SubClassOf",
          subClass: owl("Thing"),
          superClass: { type: "ObjectUnionOf", operands: [oppositeOf(lower), upper] },
        }
      : { type: "SubClassOf", subClass: lower, superClass: upper },
  )
}

/** Only named individuals may stand in a class. */
function only(individual: Individual): ClassExpression {
  return { type: "ObjectOneOf", individuals: [individual.replace(/^_:/, "urn:anonymous:")] }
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
