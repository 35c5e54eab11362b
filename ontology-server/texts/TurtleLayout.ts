import type { Iri } from "../owl/axioms.ts"
import type { RdfProperty, RdfValue } from "../owl/rdf/rdfOfAxiom.ts"
import { objectText } from "../owl/rdf/writeNTriples.ts"
import { statementWriter } from "../owl/rdf/writeTurtle.ts"
import { rdf } from "../owl/vocabulary.ts"
import type { NameScope } from "./NameScope.ts"
import type { Sentence, SentenceValue, SentenceVerb } from "./Sentence.ts"
import { TurtleKeys } from "./turtleKeys.ts"

const usualIndent = "    "

/** How a file lays out its statements, learned from one of them. Its letters are the bytes of the file. */
export class TurtleLayout {
  readonly #scope: NameScope
  readonly lineEnd: string
  readonly #firstLead: string
  /** In front of each verb but the first. */
  readonly #verbLead: string
  /** The verbs stand below each other, behind the subject. */
  readonly #isAligned: boolean
  readonly #gap: string
  readonly #end: string
  readonly #typeWord: string
  /** N-Triples have no short forms. */
  readonly #isFlat: boolean
  readonly keys: TurtleKeys

  constructor(like: Sentence | undefined, scope: NameScope, lineEnd: string, isFlat: boolean) {
    const verbs = like?.verbs ?? []
    const values = verbs.flatMap(verb => verb.values)
    const lead =
      /(?:\r\n?|\n)[^\S\r\n]*$/.exec(verbs[1]?.lead ?? "")?.[0] ??
      (verbs[1] && /(?<![ \t])[ \t]+$/.exec(verbs[1].lead)?.[0])
    this.#scope = scope
    this.#isFlat = isFlat
    this.#firstLead = (verbs[0]?.lead.trim() === "" && verbs[0].lead) || " "
    this.lineEnd = lineEnd
    this.#verbLead = lead ?? lineEnd + usualIndent
    this.#isAligned =
      lead !== undefined &&
      like !== undefined &&
      lead.trimStart().length === 0 &&
      // Behind a name as short as ":C1" a line stands there anyway.
      indentOf(lead) !== usualIndent &&
      indentOf(lead).length === like.subject.length + 1
    this.#gap = values.find(({ sign, gap }) => sign === ";" && !gap.includes("#"))?.gap ?? " "
    const { rest = "" } = like ?? {}
    const lastGap = values.at(-1)?.gap ?? " "
    // A comment there belongs to that statement alone.
    this.#end = rest === "" || rest.includes("#") ? `${lastGap.includes("#") ? " " : lastGap}.` : `;${rest}`
    this.keys = new TurtleKeys(scope, value => this.value(value, ""))
    this.#typeWord = verbs.find(({ text }) => scope.resolve(text) === rdf("type"))?.text ?? "a"
  }

  value(value: RdfValue, lead: string): string {
    if (this.#isFlat && (typeof value === "string" || "value" in value)) return bytesOf(objectText(value))
    return this.#written(({ addValue }) => addValue(value, indentOf(lead)))
  }

  verb(predicate: Iri): string {
    return predicate === rdf("type") ? this.#typeWord : bytesOf(this.#scope.nameOf(predicate))
  }

  newVerb([predicate, value]: RdfProperty, lead = this.#verbLead): SentenceVerb {
    return { lead, text: this.verb(predicate), values: [this.newValue(value, " ", lead)] }
  }

  newValue(value: RdfValue, lead: string, verbLead: string): SentenceValue {
    return { lead, text: this.value(value, verbLead), gap: this.#gap, sign: ";", trail: "", start: 0, end: 0 }
  }

  sentence(name: Iri, properties: readonly RdfProperty[]): string {
    const subject = name === "" ? "[]" : bytesOf(this.#scope.nameOf(name))
    const lead = this.#isAligned ? this.lineEnd + " ".repeat(subject.length + 1) : this.#verbLead
    const verbs = properties.map(
      ([predicate, value], index) =>
        `${index === 0 ? this.#firstLead : `${this.#gap};${lead}`}${this.verb(predicate)} ${this.value(value, lead)}`,
    )
    return subject + verbs.join("") + (this.#end.startsWith(";") ? this.#gap : "") + this.#end
  }

  #written(write: (writer: ReturnType<typeof statementWriter>) => void): string {
    let text = ""
    const body = {
      add(part: string) {
        text += part
      },
    }
    write(statementWriter(body, this.#scope.nameOf, this.lineEnd))
    return bytesOf(text)
  }
}

/** What stands on the line of its subject goes on below that. */
function indentOf(lead: string): string {
  return /(?<=\n)[^\n]*$/.exec(lead)?.[0] ?? ""
}

/** The same text with a letter for each of its bytes. */
export function bytesOf(text: string): string {
  return Buffer.from(text).toString("latin1")
}
