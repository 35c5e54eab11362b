import { createHash } from "node:crypto"
import { mkdir, rm } from "node:fs/promises"
import { join } from "node:path"
import type { LastOpenedRecord, SyncMode } from "../../protocol/routes/personal.ts"
import { readNotes } from "../disk/readRecord.ts"
import { replaceFile } from "../disk/replaceFile.ts"
import { Turns } from "../Turns.ts"
import type { User } from "./User.ts"

/** What is kept for one person. */
interface Notes {
  readonly lastOpened?: LastOpenedRecord
  /** How each ontology is edited, by its id. */
  readonly syncModes?: Readonly<Record<string, SyncMode>>
  readonly preferences?: Readonly<Record<string, unknown>>
}

/** One small file for each person. */
export class PersonalNotes {
  readonly #folder: string
  readonly #turns = new Turns()

  constructor(dataFolder: string) {
    this.#folder = join(dataFolder, "people")
  }

  of(user: User): Promise<Notes> {
    return readNotes(this.#path(user), {})
  }

  /** One change after the other, so that two at once keep both. */
  change(user: User, change: (notes: Notes) => Partial<Notes>): Promise<void> {
    return this.#turns.run(async () => {
      const notes = await this.of(user)
      await mkdir(this.#folder, { recursive: true })
      await replaceFile(this.#path(user), JSON.stringify({ ...notes, ...change(notes) }))
    })
  }

  forget(user: User): Promise<void> {
    return this.#turns.run(() => rm(this.#path(user), { force: true }))
  }

  async close(): Promise<void> {
    await this.#turns.finished()
  }

  #path({ id }: User): string {
    return join(this.#folder, `${createHash("sha256").update(id).digest("hex").slice(0, 32)}.json`)
  }
}
