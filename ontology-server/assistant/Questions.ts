import { randomUUID } from "node:crypto"
import type { AskAiMode } from "../../protocol/routes/assistant.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { SourceTexts } from "../store/SourceTexts.ts"
import { KeptText } from "./KeptText.ts"
import { assistantRefusal } from "./refusals.ts"
import { shorten } from "./shorten.ts"

interface QuestionRequest {
  readonly ontologyId: string
  readonly userId: string
  /** Everything means the asker's private draft. */
  readonly isDraft: boolean
  readonly mode: AskAiMode
  /** That of the lines that the asker has selected. */
  readonly selectedFormat: OntologyFormat | undefined
  /** How many tools may still be called, and how many tokens their answers may still take. */
  attempts: number
  tokens: number
}

/** A question under way: what it may still read, and the texts that it has read. */
export interface Question extends QuestionRequest {
  readonly id: string
  readonly texts: Map<OntologyFormat, KeptText>
  /** Some texts had to make room for those of later questions. */
  hasLostTexts: boolean
}

/** The page may take its time between two requests, while a model thinks. */
export const keptFor = 10 * 60_000
/** All texts that questions hold, in bytes. */
const mostText = 256 * 1024 * 1024

/**
 * The questions that language models are working on. Each keeps the text that it has read first, so that line numbers hold while
 * others edit. Its id begins with that of the ontology, by which proposals are found after a restart.
 */
export class Questions {
  /** The one that began last comes last. */
  readonly #questions = new Map<string, Question>()
  readonly #ends = new Map<string, NodeJS.Timeout>()

  begin(request: QuestionRequest): Question {
    const id = `${request.ontologyId}.${randomUUID()}`
    const question = { ...request, id, texts: new Map(), hasLostTexts: false }
    this.#questions.set(id, question)
    this.#keep(id)
    return question
  }

  find(id: string, userId: string): Question {
    const question = this.#questions.get(id)
    if (question?.userId !== userId)
      throw assistantRefusal("SESSION_NOT_FOUND", "The server no longer knows this question. Ask again.")
    this.#keep(id)
    return question
  }

  /** The text that the question has read in this format; the first time what the source view shows. */
  async text(
    question: Question,
    open: OpenOntology,
    texts: SourceTexts,
    format: OntologyFormat,
  ): Promise<KeptText> {
    const known = question.texts.get(format)
    if (known) return known
    if (question.hasLostTexts)
      throw assistantRefusal(
        "REVISION_STALE",
        "The text that this question has read is no longer here. Ask again.",
      )
    const text = await KeptText.of(await texts.written(open, format), format)
    const first = question.texts.get(format) ?? text
    question.texts.set(format, first)
    this.#makeRoom(question)
    return first
  }

  /** Lets a tool answer within the budget: one attempt, and a token for each four characters of the result. */
  async spend<Result extends object>(question: Question, work: () => Promise<Result>) {
    if (question.attempts <= 0 || question.tokens <= 0)
      throw assistantRefusal(
        "BUDGET_EXHAUSTED",
        "The budget for reading the ontology is used up. Answer with what you know.",
      )
    question.attempts--
    // No answer takes more than a quarter of what is left.
    const result = shorten(await work(), question.tokens)
    question.tokens = Math.max(question.tokens - Math.ceil(JSON.stringify(result).length / 4), 0)
    return result
  }

  #keep(id: string): void {
    clearTimeout(this.#ends.get(id))
    const end = setTimeout(() => {
      this.#questions.delete(id)
      this.#ends.delete(id)
    }, keptFor)
    this.#ends.set(id, end.unref())
  }

  #makeRoom(asker: Question): void {
    const sizeOf = () => {
      const texts = new Set([...this.#questions.values()].flatMap(({ texts }) => [...texts.values()]))
      return [...texts].reduce((total, { bytes }) => total + bytes.length, 0)
    }
    for (const question of this.#questions.values()) {
      if (sizeOf() <= mostText) return
      if (question === asker || question.texts.size === 0) continue
      question.texts.clear()
      question.hasLostTexts = true
    }
  }
}
