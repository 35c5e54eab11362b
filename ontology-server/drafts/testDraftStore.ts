import { readFile, truncate, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { OpenOntologies } from "../store/OpenOntologies.ts"
import { temporaryFolder } from "../testServer.ts"
import { asDraft } from "./Draft.ts"
import { Drafts } from "./Drafts.ts"

export const mia = { id: "mia", name: "Mia", email: "", isAdministrator: false }
export const olga = { ...mia, id: "olga", name: "Olga" }

/** An ontology with private drafts. Each `start` is a new one of the server. */
export async function newTeamStore(name: string, content: string) {
  const folder = await temporaryFolder()
  const path = join(folder, "content")
  await writeFile(path, content)
  const file = { ontologyId: "o", projectId: "o", fileId: "o", folder, path, name }
  const start = () => {
    const drafts = new Drafts(() => file)
    const ontologies = new OpenOntologies({ find: () => file, drafts })
    const caughtUp = async (name: string | undefined) => {
      const draft = asDraft(await ontologies.open(name!))
      await draft.catchUp()
      return draft
    }
    return {
      shared: async () => (await ontologies.open("o")).shared,
      draft: async (user: string) => caughtUp(await drafts.nameOf("o", user, true)),
      copy: (user: string, upTo: string) => caughtUp(drafts.copyOf("o", user, upTo)),
      close: () => ontologies.close(),
    }
  }
  return { folder, path, start }
}

/** An ontology in functional syntax, and Mia's draft of it. Each call of what comes back is a new start of the server. */
export async function newDraftStore(...axioms: readonly string[]) {
  const { folder, start } = await newTeamStore("x.ofn", `Ontology(<http://x>\n${axioms.join("\n")}\n)`)
  return () => {
    const server = start()
    return {
      ...server,
      draft: () => server.draft("mia"),
      copy: (upTo: string) => server.copy("mia", upTo),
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
