import { createHash } from "node:crypto"
import { mkdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import type { LastOpened, SyncMode } from "../../protocol/routes/personal.ts"
import { replaceFile } from "./replaceFile.ts"
import type { User } from "./User.ts"

/** What is kept for one person. */
export interface Notes {
  readonly lastOpened?: LastOpened
  /** How each ontology is edited, by its id. */
  readonly syncModes?: Readonly<Record<string, SyncMode>>
  readonly preferences?: Readonly<Record<string, unknown>>
}

/** One small file for each person. */
export class PersonalNotes {
  readonly #folder: string
  #lastTurn: Promise<unknown> = Promise.resolve()

  constructor(dataFolder: string) {
    this.#folder = join(dataFolder, "people")
  }

  async of(user: User): Promise<Notes> {
    try {
      return JSON.parse(await readFile(this.#path(user), "utf8"))
    } catch (error) {
      const isMissing = error instanceof Error && "code" in error && error.code === "ENOENT"
      // Damaged notes are no reason to refuse new ones.
      if (isMissing || error instanceof SyntaxError) return {}
      throw error
    }
  }

  /** One change after the other, so that two at once keep both. */
  change(user: User, change: (notes: Notes) => Partial<Notes>): Promise<void> {
    const turn = this.#lastTurn.then(async () => {
      const notes = await this.of(user)
      await mkdir(this.#folder, { recursive: true })
      await replaceFile(this.#path(user), JSON.stringify({ ...notes, ...change(notes) }))
    })
    this.#lastTurn = turn.catch(() => {})
    return turn
  }

  async close(): Promise<void> {
    await this.#lastTurn
  }

  #path({ id }: User): string {
    return join(this.#folder, `${createHash("sha256").update(id).digest("hex").slice(0, 32)}.json`)
  }
}
