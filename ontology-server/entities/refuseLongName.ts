import { Refusal } from "../Refusal.ts"

/** Names are always in memory, and stand in every tree and list. */
export function refuseLongName(name: string): void {
  if (name.length > 1_000) throw new Refusal("invalid", "The name of an entity can have up to 1,000 letters.")
}
