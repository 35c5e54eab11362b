import { Refusal } from "../Refusal.ts"
import { Turns } from "../Turns.ts"
import type { AccountRecords, AccountStore, RecordKind } from "./AccountStore.ts"

/** All records of one kind, in the order of their making. A change is seen once it is stored. */
export class RecordTable<Kind extends RecordKind> {
  readonly #store: AccountStore
  readonly #kind: Kind
  readonly #records: Map<string, AccountRecords[Kind]>
  readonly #turns = new Turns()
  /** The ids of records that are damaged. */
  readonly unreadable: readonly string[]

  private constructor(
    store: AccountStore,
    kind: Kind,
    records: readonly AccountRecords[Kind][],
    unreadable: readonly string[],
  ) {
    this.#store = store
    this.unreadable = unreadable
    this.#kind = kind
    this.#records = new Map(records.map(record => [record.id, record]))
  }

  static async open<Kind extends RecordKind>(store: AccountStore, kind: Kind): Promise<RecordTable<Kind>> {
    const { records, unreadable } = await store.readAll(kind)
    const time = (record: AccountRecords[Kind]) => ("createdAt" in record ? record.createdAt : "")
    return new RecordTable(
      store,
      kind,
      [...records].sort((one, other) => time(one).localeCompare(time(other))),
      unreadable,
    )
  }

  get(id: string): AccountRecords[Kind] | undefined {
    return this.#records.get(id)
  }

  all(): readonly AccountRecords[Kind][] {
    return [...this.#records.values()]
  }

  /** Stores a new or changed record. `make` runs when its turn has come, and may refuse by throwing. */
  put(make: () => AccountRecords[Kind]): Promise<AccountRecords[Kind]> {
    return this.#turns.run(async () => {
      const record = make()
      await this.#store.write(this.#kind, record)
      this.#records.set(record.id, record)
      return record
    })
  }

  change(
    id: string,
    change: (record: AccountRecords[Kind]) => Partial<AccountRecords[Kind]>,
  ): Promise<AccountRecords[Kind]> {
    return this.put(() => {
      const record = this.#records.get(id)
      if (!record) throw new Refusal("missing", "This does not exist any more.")
      return { ...record, ...change(record) }
    })
  }

  /** Unless the record is another one, which is not meant, when its turn has come. */
  remove(id: string, isMeant: (record: AccountRecords[Kind]) => boolean = () => true): Promise<void> {
    return this.#turns.run(async () => {
      const record = this.#records.get(id)
      if (record && !isMeant(record)) return
      await this.#store.remove(this.#kind, id)
      this.#records.delete(id)
    })
  }

  finished(): Promise<void> {
    return this.#turns.finished()
  }
}
