/*
 * Measures how long a save takes after a small edit and after one that touches many axioms, both
 * against writing the whole ontology as Turtle. It works on a copy of the large file in a
 * temporary folder, opened once and shared by all rounds, so edits pile up from round to round.
 * Each round edits first, untimed, and then times the save.
 */
import { copyFile, mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { replaceFile } from "../../ontology-server/disk/replaceFile.ts"
import { renameEntity } from "../../ontology-server/edits/renameEntity.ts"
import { rdfs } from "../../ontology-server/owl/vocabulary.ts"
import { writeOntology } from "../../ontology-server/owl/writeOntology.ts"
import { desktopUser } from "../../ontology-server/projects/User.ts"
import { OpenOntologies } from "../../ontology-server/store/OpenOntologies.ts"
import type { Measurement } from "../bench.ts"
import { largeOntologyFile } from "../largeOntology.ts"

/**
 * Odd, so that there is a true middle: of 7 sorted times, index 3 has three on either side.
 */
const rounds = 7

/** Saves of an ontology of 84,000 classes, each after one edit. The baseline writes the whole text, as exports do. */
export async function measure(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "kelvarin-saving-"))
  try {
    const path = join(folder, "content")
    await copyFile(await largeOntologyFile(), path)
    const file = { ontologyId: "a", projectId: "a", fileId: "a", folder, path, name: "large.ttl" }
    // The finder gives this one file for whatever is asked, so no project has to exist.
    const open = (await new OpenOntologies({ find: () => file }).open("a")).shared
    const iri = (name: string) => `http://example.org/bio/${name}`
    const time = async (work: () => Promise<unknown>) => {
      const start = performance.now()
      await work()
      return performance.now() - start
    }
    const median = async (measureOne: (round: number) => Promise<number>) => {
      const times: number[] = []
      for (let round = 0; round < rounds; round++) times.push(await measureOne(round))
      return times.sort((one, other) => one - other)[rounds >> 1]!
    }
    // Counts turning the ontology into text as well as replacing the file, and runs before the
    // first edit.
    const whole = await median(() =>
      time(async () => replaceFile(join(folder, "whole"), await writeOntology(open.ontology, "turtle"))),
    )
    const baseline = { name: "writing everything", value: whole }
    const saving = async (name: string, aim: string, edit: (round: number) => Promise<unknown>) => {
      const value = await median(async round => {
        await edit(round)
        return time(() => open.save())
      })
      return { name, value, unit: "ms", baseline, aim }
    }
    // Each round labels another class, from B_0041000 to B_0041006, so there is always a new axiom
    // to save.
    const label = (round: number) =>
      open.commit(
        {
          added: [
            {
              type: "AnnotationAssertion",
              property: rdfs("label"),
              subject: iri(`B_00${41_000 + round}`),
              value: { value: `New ${round}` },
            },
          ],
          removed: [],
        },
        { user: desktopUser, label: "Edit", operations: [] },
      )
    const properties = ["regulates", "governs"]
    // Goes back and forth: even rounds turn "regulates" into "governs", odd ones turn it back.
    // Each round thus finds the name that the previous one left.
    const rename = (round: number) =>
      renameEntity(open, iri(properties[round % 2]!), iri(properties[(round + 1) % 2]!), desktopUser)
    return [
      await saving("saving one edit", "under 500 ms", label),
      await saving(
        "saving the new name of a property with 15,000 uses",
        "half of writing everything",
        rename,
      ),
    ]
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
