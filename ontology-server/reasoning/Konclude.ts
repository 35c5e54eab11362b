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

export interface KoncludeOptions {
  readonly signal?: AbortSignal
  /** Milliseconds for one call. */
  readonly timeLimit?: number
}

/** Konclude compares all questions of a call with each other. */
const mostQuestions = 150
const callsAtOnce = 3
/** With a single one Konclude may hang. */
const threads = 2
const usualTimeLimit = 120_000
/** Axioms that are written between two looks at what else is to be done. */
const writtenAtOnce = 1000

export class KoncludeError extends Error {
  override readonly name = "KoncludeError"
}

/**
 * The reasoner `konclude`, a program of its own that knows all of OWL 2 DL. Each call is a process with files in a private
 * folder, since its server mode would listen to the whole network.
 *
 * What it says of a whole ontology is not reliable: it overlooks conclusions and claims a false one now and then. Asked
 * whether the contradiction of a statement can have members it is, so `confirm` is the answer to trust.
 */
export class Konclude {
  readonly #program: string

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
    const parts = Array.from({ length: Math.ceil(statements.length / mostQuestions) }, (_, index) =>
      statements.slice(index * mostQuestions, (index + 1) * mostQuestions),
    )
    const answers: (boolean | undefined)[][] = []
    for (let start = 0; start < parts.length; start += callsAtOnce) {
      const calls = parts.slice(start, start + callsAtOnce).map(part => this.#confirm(axioms, part, options))
      answers.push(...(await Promise.all(calls)))
    }
    return answers.flat()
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
    const folder = await mkdtemp(join(tmpdir(), "reasoning-"))
    try {
      const input = join(folder, "ontology.ofn")
      const output = join(folder, "classes.owx")
      await writeQuestions(input, axioms, options.signal)
      await this.#run(["classification", "-w", `${threads}`, "-i", input, "-o", output], options)
      return (await readOntology(await readFile(output), "owlxml")).ontology
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }

  #run(args: readonly string[], { signal, timeLimit = usualTimeLimit }: KoncludeOptions): Promise<void> {
    return new Promise((resolve, reject) => {
      signal?.throwIfAborted()
      // Should this server be killed meanwhile, the system ends the program once it has used up its seconds.
      const seconds = Math.ceil((timeLimit / 1000) * threads)
      const limited = ["-c", 'ulimit -t "$0" && exec "$@"', `${seconds}`, this.#program, ...args]
      const process = spawn("/bin/sh", limited, { stdio: "ignore" })
      let reason: unknown
      const end = (why: unknown) => {
        reason = why
        process.kill("SIGKILL")
      }
      const cancel = () => end(signal?.reason)
      const timer = setTimeout(() => end(new KoncludeError("Konclude took too long.")), timeLimit)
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
    for (const axiom of axioms) {
      const written = asClassAxiom(axiom)
      if (written) lines.push(`${writer.axiom(written)}\n`)
      if (lines.length >= writtenAtOnce) await flush()
    }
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

/** Whether Konclude takes the axiom into account. */
export function isKnownToKonclude(axiom: OwlAxiom): boolean {
  return asClassAxiom(axiom) !== undefined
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
