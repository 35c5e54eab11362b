/*
 * Makes random edits to a tiny ontology, some of them to its prefixes, and patches its Turtle or
 * RDF/XML text after every three. Parsers that know no prefix by themselves must still read the
 * text, and it must say the same as the ontology. Each save starts from the text that the one
 * before left, and a failure reports its seed and text.
 */
import { Parser } from "n3"
import { SaxesParser } from "saxes"
import { expect, test } from "vitest"
import type { Axiom } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { layOut } from "./changeText.ts"
import { patchText } from "./patchText.ts"
import { saysTheSame } from "./readBack.ts"
import { parseWithComments } from "./readWithComments.ts"
import { applyEdits } from "./TextEdit.ts"

const namespaces: readonly (readonly [prefix: string, namespace: string])[] = [
  ["dc", "http://purl.org/dc/elements/1.1/"],
  ["foaf", "http://xmlns.com/foaf/0.1/"],
  ["terms", "http://x.org/terms/"],
]
const turtle = `@prefix owl: <http://www.w3.org/2002/07/owl#> .
<http://x.org/> a owl:Ontology .
<http://x.org/Pizza> a owl:Class .
`
/** Programs that know no prefix by themselves. */
const strictReaders = {
  turtle: (text: string) => new Parser({ format: "text/turtle" }).parse(text),
  rdfxml: (text: string) => {
    // With xmlns on, saxes reports an undeclared prefix as an error, which the handler throws so
    // that the test sees it.
    const reader = new SaxesParser({ xmlns: true })
    reader.on("error", error => {
      throw error
    })
    reader.write(text).close()
  },
}

test.each(["turtle", "rdfxml"] as const)("%s: others can read a text after any edits of prefixes", format => {
  for (const seed of testSeeds(60)) {
    const random = randomNumbers(seed)
    const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
    const { ontology } = parseWithComments(turtle, "turtle")
    let text: Buffer = Buffer.from(layOut(Buffer.from(""), format, ontology).text)
    for (let save = 0; save < 8; save++) {
      // Taken before the edits, so that it covers all three of this save.
      const since = ontology.changesFromNow()
      for (let edit = 0; edit < 3; edit++) ontology.apply(changeOf(ontology, pick, `${save}${edit}`))
      const edits = patchText(text, format, ontology, since.changed)
      // Each batch of edits applies to the result of the one before; without batches the whole
      // text is laid out anew.
      text = edits?.reduce(applyEdits, text) ?? Buffer.from(layOut(text, format, ontology).text)
      expect(() => strictReaders[format](text.toString()), `seed ${seed}: ${text}`).not.toThrow()
      expect(saysTheSame(text, format, ontology), `seed ${seed}: ${text}`).toBe(true)
    }
  }
})

function changeOf(ontology: Ontology, pick: <Item>(items: readonly Item[]) => Item, mark: string) {
  const [prefix, namespace] = pick(namespaces)
  const entity = `${namespace}note`
  const said: readonly Axiom[] = [
    { type: "Declaration", kind: "AnnotationProperty", entity },
    { type: "AnnotationAssertion", property: entity, subject: "http://x.org/Pizza", value: { value: "x" } },
  ]
  const declared = [...ontology.axioms("Prefix")].filter(known => known.namespace === namespace)
  const isFree = [...ontology.axioms("Prefix")].every(known => known.prefix !== prefix)
  // All five changes are built before one is picked. The last renames a prefix: edit 1 of save 2
  // calls it n21, which no other edit of the run does, and of several prefixes for one namespace
  // it keeps one.
  return pick([
    { added: said, removed: [] },
    { added: [], removed: said },
    { added: isFree ? [{ type: "Prefix", prefix, namespace } as const] : [], removed: [] },
    { added: [], removed: declared },
    { added: declared.map(known => ({ ...known, prefix: `n${mark}` })).slice(0, 1), removed: declared },
  ])
}
