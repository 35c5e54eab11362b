import type { ActiveConnections } from "../../protocol/routes/administration.ts"
import type { User } from "../store/User.ts"

/** Every open page asks something at least once a minute. */
const silence = 90_000

type Present = ActiveConnections["users"][number]

/** Who has a page open. */
export class Presence {
  readonly #seen = new Map<string, Present>()

  note({ id, name }: User, ontologyId: string | undefined, now = Date.now()): void {
    const projectId = ontologyId ?? this.#seen.get(id)?.projectId ?? ""
    this.#seen.set(id, { userId: id, username: name, projectId, lastActivity: now })
  }

  others({ id }: User, now = Date.now()): readonly Present[] {
    for (const [userId, { lastActivity }] of this.#seen)
      if (now - lastActivity > silence) this.#seen.delete(userId)
    return [...this.#seen.values()].filter(({ userId }) => userId !== id)
  }
}
