import { shell } from "electron"

/** Other schemes start programs of this computer, which an address in an ontology must never do. */
const schemes = ["http:", "https:", "mailto:"]

/** Opens a link with the user's own browser or mail program. */
export function openOutside(address: string): void {
  if (!URL.canParse(address) || !schemes.includes(new URL(address).protocol)) return
  shell.openExternal(address).catch(error => console.warn(`Could not open ${address}:`, error))
}
