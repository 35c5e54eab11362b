/*
 * Makes one random edit for tests that compare a server with a simple model. It collects the edits
 * that are possible with what is stated, each with its operation and its effect on the statements,
 * then picks one and works out the new set. Operation and effect are written side by side and must
 * agree, or the model drifts away from the server.
 */
import { type Names, union, without } from "./drafts/testDraftModel.ts"
import { about, disjoint, entitiesIn, iriOf } from "./testStatements.ts"

export interface Chance {
  readonly random: () => number
  readonly oneOf: <Item>(items: readonly Item[]) => Item
}

/**
 * The operation to send, the statements it takes away, then those it adds.
 */
type Edit = readonly [op: object, removed: readonly string[], ...added: readonly string[]]

const comment = "http://www.w3.org/2000/01/rdf-schema#comment"

/** An edit as the page sends it, of something that is stated, and what is stated then. `name` and `word` are new. */
export function randomEdit(stated: Names, name: string, word: string, { oneOf }: Chance) {
  const label = (name: string) => `AnnotationAssertion(rdfs:label :${name} "${word}")`
  // The space and the quote after the name keep `A` from matching `A1`.
  const notes = (property: string, name: string) =>
    [...stated].filter(each => each.startsWith(`AnnotationAssertion(rdfs:${property} :${name} "`))
  const edits: Edit[] = []
  const iri = iriOf(name)
  // Drawn independently, so both can be the same class. Without any class both are undefined,
  // which the conditions below rely on.
  const [one, other] = [0, 1].map(() => oneOf(entitiesIn(stated, "Class"))) as [string?, string?]
  const [someone, friend] = [0, 1].map(() => oneOf(entitiesIn(stated, "NamedIndividual"))) as [
    string?,
    string?,
  ]
  const property = oneOf(entitiesIn(stated, "ObjectProperty"))

  // Needs nothing that is stated already, so there is always at least one edit to choose from.
  edits.push([
    { type: "createObjectProperty", iri, label: word },
    [],
    `Declaration(ObjectProperty(:${name}))`,
    label(name),
  ])
  if (one && other) {
    const [first, second] = [{ iri: iriOf(one) }, { target: iriOf(other) }]
    const note = (word: string) => `AnnotationAssertion(rdfs:comment :${one} "${word}")`
    // The text of one of the class's comments: `AnnotationAssertion(rdfs:comment :A "old")` gives
    // `old`. Without comments it is undefined, and the edits that need an old value are left out.
    const said = /"(.*)"/.exec(oneOf(notes("comment", one)) ?? "")?.[1]
    const labels = notes("label", one)
    const above = `SubClassOf(:${one} :${other})`
    edits.push(
      [
        { type: "createClass", iri, label: word, parent: iriOf(one) },
        [],
        `Declaration(Class(:${name}))`,
        label(name),
        `SubClassOf(:${name} :${one})`,
      ],
      [
        { type: "createIndividual", iri, label: word, classIri: iriOf(one) },
        [],
        `Declaration(NamedIndividual(:${name}))`,
        label(name),
        `ClassAssertion(:${one} :${name})`,
      ],
      [{ type: "deleteClass", ...first }, about(one, stated)],
      [{ type: "deleteSubClassOf", ...first, ...second }, [above]],
      [{ type: "addAnnotation", ...first, property: comment, value: word }, [], note(word)],
    )
    // The move further down needs an older target: with A at 65 and B at 66, B can go below A but
    // not A below B, so these moves alone never close a circle.
    if (one !== other)
      edits.push([{ type: "addDisjointWith", ...first, ...second }, [], disjoint(one, other)])
    // Nobody moves a class below its own: where two sides do so, both moves are one conflict.
    if (ageOf(other) < ageOf(one)) edits.push([{ type: "addSubClassOf", ...first, ...second }, [], above])
    // The operation does not say which label it replaces, so it is offered only where there is one
    // at most.
    if (labels.length < 2)
      edits.push([{ type: "updateClassLabel", ...first, label: word }, labels, label(one)])
    if (said)
      edits.push(
        [{ type: "deleteAnnotation", ...first, property: comment, value: said }, [note(said)]],
        [
          { type: "updateAnnotation", ...first, property: comment, oldValue: said, value: word },
          [note(said)],
          note(word),
        ],
      )
    if (property)
      edits.push([
        {
          type: "addObjectRestriction",
          ...first,
          ...second,
          axiomType: "SubClassOf",
          property: iriOf(property),
          restrictionType: "some",
        },
        [],
        `SubClassOf(:${one} ObjectSomeValuesFrom(:${property} :${other}))`,
      ])
    if (someone) {
      const kind = { iri: iriOf(someone), classIri: iriOf(one) }
      const isOne = `ClassAssertion(:${one} :${someone})`
      edits.push([{ type: "addClassAssertion", ...kind }, [], isOne])
      // Offered even if the individual does not belong to the class; the model then stays as it
      // is.
      edits.push([{ type: "removeClassAssertion", ...kind }, [isOne]])
    }
  }
  // Deleting takes away the statements that `about` finds for the name, not just its declaration.
  if (someone) edits.push([{ type: "deleteIndividual", iri: iriOf(someone) }, about(someone, stated)])
  if (property) edits.push([{ type: "deleteObjectProperty", iri: iriOf(property) }, about(property, stated)])
  if (someone && friend && property)
    edits.push([
      {
        type: "addObjectPropertyAssertion",
        iri: iriOf(someone),
        property: iriOf(property),
        target: iriOf(friend),
      },
      [],
      `ObjectPropertyAssertion(:${property} :${someone} :${friend})`,
    ])
  // Removal comes before addition, so a statement in both lists remains. As these are sets, adding
  // what is already stated changes nothing.
  const [op, removed, ...added] = oneOf(edits)
  return { op, stated: union(without(stated, new Set(removed)), new Set(added)) }
}

/** The first classes are called A, B and C, later ones by a number. */
const ageOf = (name: string) => name.charCodeAt(0) + Number(name.slice(1))
