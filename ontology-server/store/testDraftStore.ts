import { readFile, truncate, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { temporaryFolder } from "../testServer.ts"
import { Drafts } from "./Drafts.ts"
import { OpenOntologies } from "./OpenOntologies.ts"

export const mia = { id: "mia", name: "Mia", email: "", isAdministrator: false }
export const olga = { ...mia, id: "olga", name: "Olga" }

/** An ontology in functional syntax, and Mia's draft of it. Each call of what comes back is a new start of the server. */
export async function newDraftStore(...axioms: readonly string[]) {
  const folder = await temporaryFolder()
  const path = join(folder, "content")
  await writeFile(path, `Ontology(<http://x>\n${axioms.join("\n")}\n)`)
  const file = { ontologyId: "o", projectId: "o", fileId: "o", folder, path, name: "x.ofn" }
  return () => {
    const drafts = new Drafts(() => file)
    const ontologies = new OpenOntologies({ find: () => file, drafts })
    const caughtUp = async (name: string | undefined) => {
      const open = await ontologies.open(name!)
      await open.catchUp()
      return open
    }
    return {
      shared: () => ontologies.open("o"),
      draft: async () => caughtUp(await drafts.nameOf("o", "mia", true)),
      copy: (upTo: string) => caughtUp(drafts.copyOf("o", "mia", upTo)),
      close: () => ontologies.close(),
      /** As if the server had been killed between the two lines of a publication. */
      async loseSecondLine() {
        const log = join(folder, "drafts", "mia", "changes.log")
        const text = await readFile(log, "utf8").catch(() => "")
        const lastLine = text.lastIndexOf("\n", text.length - 2) + 1
        if (text.slice(lastLine).includes('"learns":'))
          await truncate(log, Buffer.byteLength(text.slice(0, lastLine)))
      },
    }
  }
}
