import { connectWorlds } from "./connectWorlds.ts"

/** Runs in the page's own world before its scripts and takes what the bridge script exposes. */
export function startPageWorld(secret: string): void {
  connectWorlds(`${secret}-page`, `${secret}-bridge`)
}
