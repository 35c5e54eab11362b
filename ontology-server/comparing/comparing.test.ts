/*
 * Checks that two ontologies which start alike and then change separately state the same once
 * their conflicts are settled. Axioms travel as JSON texts, so that plain sets can stand for
 * ontologies: `sidesOf` builds both sides from such sets, and `settled` compares them, chooses,
 * applies the changes to both and hands back conflicts and result. A table of small cases and a
 * random test go through `settled`, the latter with a model that works on sets alone. The last
 * test looks at the texts that people read about the differences.
 */
import { describe, expect, test } from "vitest"
import { draftDiff, publishConflicts, pullAnalysis } from "../drafts/draftRecords.ts"
import type { Axiom } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { rdfs } from "../owl/vocabulary.ts"
import { NamedOntology } from "../store/NamedOntology.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { atOnce } from "../timeSlices.ts"
import { compare } from "./compare.ts"
import type { Item } from "./itemOf.ts"
import type { Side } from "./oneName.ts"
import { type Choice, settle } from "./settle.ts"

const iri = (name: string) => `http://x#${name}`
const declared = (name: string): Axiom => ({ type: "Declaration", kind: "Class", entity: iri(name) })
const below = (name: string, other: string): Axiom => ({
  type: "SubClassOf",
  subClass: iri(name),
  superClass: iri(other),
})
const labelled = (name: string, value: string): Axiom => ({
  type: "AnnotationAssertion",
  property: rdfs("label"),
  subject: iri(name),
  value: { value },
})
const disjoint = (...names: readonly string[]): Axiom => ({
  type: "DisjointClasses",
  classes: names.map(iri),
})

/** What an ontology states, as a plain set of texts. */
type Stated = ReadonlySet<string>
/**
 * The text serves as the identity of an axiom, so the order of keys counts: the same label with
 * `subject` before `property` would be another axiom here. The builders above have to write their
 * keys in the order in which an ontology gives them back.
 */
const textOf = (axiom: Axiom) => JSON.stringify(axiom)
const axiomsOf = (stated: Stated) => [...stated].map((text): Axiom => JSON.parse(text))
const statedBy = (axioms: Iterable<Axiom>): Stated => new Set([...axioms].map(textOf))

interface WholeSide extends Side {
  readonly ontology: Ontology
}

/** Two ontologies that began with the same and went on by themselves. */
function sidesOf(base: Stated, mine: Stated, theirs: Stated): readonly [WholeSide, WholeSide] {
  const beginning = Ontology.of(axiomsOf(base))
  const sideOf = (stated: Stated) => {
    const ontology = beginning.copy()
    // Recording has to start between the copy and the changes, so that `changed` tells what this
    // side did since the common beginning.
    const since = ontology.changesFromNow()
    ontology.apply({
      added: axiomsOf(stated),
      removed: axiomsOf(base).filter(each => !stated.has(textOf(each))),
    })
    return { ontology, changed: since.changed }
  }
  return [sideOf(mine), sideOf(theirs)]
}

/** Settles all conflicts as `choose` says. Gives them, and what both sides state in the end. */
function settled(base: Stated, mine: Stated, theirs: Stated, choose: (item: Item) => Choice) {
  const [one, other] = sidesOf(base, mine, theirs)
  const differences = atOnce(compare(one, other))
  const conflicts = differences.filter(({ isConflict }) => isConflict).map(({ item }) => item)
  // With a conflict left undecided, `settle` gives undefined instead of changes. The `!` below
  // relies on every conflict having got a choice by then.
  if (conflicts.length > 0) expect(atOnce(settle(differences, new Map()))).toBeUndefined()
  const changes = atOnce(settle(differences, new Map(conflicts.map(item => [item, choose(item)]))))!
  one.ontology.apply(changes.forMine)
  other.ontology.apply(changes.forTheirs)
  const result = statedBy(one.ontology.axioms())
  expect(statedBy(other.ontology.axioms())).toEqual(result)
  return { conflicts: new Set(conflicts), result }
}

describe("what two sides changed becomes one ontology", () => {
  const base = [declared("A"), declared("B"), below("B", "A"), labelled("A", "old")]
  const without = (...axioms: readonly Axiom[]) =>
    base.filter(axiom => !axioms.some(each => textOf(each) === textOf(axiom)))
  const renamed = (label: string) => [...without(labelled("A", "old")), labelled("A", label)]
  const alone: Axiom[] = [declared("B")]
  const used = [...base, declared("C"), below("C", "A")]
  const named = (name: string): Axiom => ({ type: "OntologyIri", iri: iri(name) })
  const prefix = (namespace: string): Axiom => ({ type: "Prefix", prefix: "p", namespace })
  // The subclass is an expression and not a name, so the axiom is about no entity, and two sides
  // that add different ones do not conflict.
  const general = (name: string): Axiom => ({
    type: "SubClassOf",
    subClass: { type: "ObjectComplementOf", operand: iri("A") },
    superClass: iri(name),
  })

  // Where one side removed A and the other used it, choosing the removal also takes `C SubClassOf
  // A` away, but leaves C declared. Keeping A brings back `B SubClassOf A`, unless the remover has
  // put B below C meanwhile: then B stays there. An ontology has one IRI and a prefix one
  // namespace, so "both" cannot keep two and mine wins, for the prefix even without a conflict.
  test.each<readonly [string, Axiom[], Axiom[], item: Item | undefined, Choice, readonly Axiom[]]>([
    [
      "changes of different entities",
      renamed("new"),
      [...base, labelled("B", "b")],
      undefined,
      "both",
      [...renamed("new"), labelled("B", "b")],
    ],
    ["the same change", renamed("new"), renamed("new"), undefined, "both", renamed("new")],
    ["two labels, mine", renamed("mine"), renamed("theirs"), iri("A"), "mine", renamed("mine")],
    ["two labels, theirs", renamed("mine"), renamed("theirs"), iri("A"), "theirs", renamed("theirs")],
    [
      "two labels, both",
      renamed("mine"),
      renamed("theirs"),
      iri("A"),
      "both",
      [...renamed("mine"), labelled("A", "theirs")],
    ],
    [
      "a class that is gone and was used since, gone",
      alone,
      used,
      iri("A"),
      "mine",
      [declared("B"), declared("C")],
    ],
    ["the same, kept with all that was below it", alone, used, iri("A"), "theirs", used],
    ["the same, both", used, alone, iri("A"), "both", used],
    [
      "the same, kept, while what was below it stands elsewhere by now",
      [declared("B"), declared("C"), below("B", "C")],
      [...renamed("new"), declared("C")],
      iri("A"),
      "theirs",
      [declared("A"), labelled("A", "new"), declared("B"), declared("C"), below("B", "C")],
    ],
    [
      "two IRIs of the ontology",
      [...base, named("m")],
      [...base, named("t")],
      "header:ontologyIri",
      "both",
      [...base, named("m")],
    ],
    ["one prefix", [...base, prefix("m")], [...base, prefix("t")], undefined, "both", [...base, prefix("m")]],
    [
      "general axioms",
      [...base, general("A")],
      [...base, general("B")],
      undefined,
      "both",
      [...base, general("A"), general("B")],
    ],
  ])("%s", (_what, mine, theirs, conflict, choice, result) => {
    const { conflicts, result: found } = settled(
      statedBy(base),
      statedBy(mine),
      statedBy(theirs),
      () => choice,
    )
    expect([...conflicts]).toEqual(conflict === undefined ? [] : [conflict])
    expect(found).toEqual(statedBy(result))
  })
})

test.each(testSeeds([1]))(
  "whatever both sides do, the result is that of a plain model of sets (%s)",
  seed => {
    const random = randomNumbers(seed)
    const pick = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!
    // Four names give 30 statements: a declaration, two labels and three superclasses for each
    // name, which makes 24, and a disjointness for each of the six pairs. Pairs take just later
    // names, so that A with B does not turn up again as B with A.
    const names = ["A", "B", "C", "D"]
    /** The first name in each is what it is about. */
    const statements = names
      .flatMap((name, place) => [
        declared(name),
        labelled(name, "one"),
        labelled(name, "two"),
        ...names.filter(other => other !== name).map(other => below(name, other)),
        ...names.slice(place + 1).map(other => disjoint(name, other)),
      ])
      .map(textOf)
    // Gives the names in the order in which they are written, so the subject comes first: B, then
    // A for `B SubClassOf A`. The IRI of `rdfs:label` does not match the pattern.
    const namesIn = (text: string): readonly string[] => text.match(/http:\/\/x#\w/g) ?? []
    const declarationOf = (name: Item) => textOf({ type: "Declaration", kind: "Class", entity: name })

    /** Whoever says something declares what it names; whoever removes a class removes all that names it. */
    const edited = (before: Stated, edits: number): Stated => {
      const stated = new Set(before)
      for (let edit = 0; edit < edits; edit++) {
        // An edit toggles one statement. Adding `B SubClassOf A` to an empty set also declares B
        // and A; picking the declaration of A later removes it together with all texts that name
        // A. So no set ever names something undeclared.
        const text = pick(statements)
        if (!stated.has(text))
          for (const each of [text, ...namesIn(text).map(declarationOf)]) stated.add(each)
        else if (!text.includes("Declaration")) stated.delete(text)
        else for (const each of stated) if (namesIn(each).includes(namesIn(text)[0]!)) stated.delete(each)
      }
      return stated
    }

    for (let round = 0; round < 1_000; round++) {
      const base = edited(new Set(), 15)
      const sides = { mine: edited(base, 4), theirs: edited(base, 4) }
      // Drawn for all four names before the conflicts are known; those without a conflict go
      // unused.
      const choices = new Map(names.map(name => [iri(name), pick<Choice>(["mine", "theirs", "both"])]))

      // Tells which side alone removed an entity of the base. `isMine` means that mine still
      // declares it, so theirs is the remover then. Undefined when both kept it, both removed it
      // or the base never had it.
      const removerOf = (name: Item) => {
        if (!base.has(declarationOf(name))) return undefined
        const [isMine, isTheirs] = [sides.mine, sides.theirs].map(side => side.has(declarationOf(name)))
        return isMine === isTheirs ? undefined : isMine ? "theirs" : "mine"
      }
      const isPlace = (text: string, name: string) => text.includes("SubClassOf") && namesIn(text)[0] === name
      // Gives the names that decide about a differing text: its subject and those that one side
      // removed. A text that went away with a removed name belongs to that name alone. When mine
      // removes A, the loss of `B SubClassOf A` is no change of B, so a new label for B by theirs
      // is no conflict. It needs `differing` and `changerOf` from below, so it must not be called
      // before they are set.
      const itemsOf = (text: string) => {
        const removed = namesIn(text).filter(removerOf)
        const [subject = ""] = namesIn(text)
        const changed = sides[changerOf(text)]
        // If the side that dropped a superclass gave the subject a new one, the subject has moved,
        // and the loss counts for it, too. When mine removes A and puts B below C, the loss of `B
        // SubClassOf A` belongs to both A and B.
        const isMoved =
          isPlace(text, subject) &&
          differing.some(other => isPlace(other, subject) && changed.has(other) && !base.has(other))
        return changed.has(text) || isMoved || removed.length === 0
          ? [...new Set([...removed, subject])]
          : removed
      }
      const differing = statements.filter(text => sides.mine.has(text) !== sides.theirs.has(text))
      // A text is either stated or not, so where the sides differ, exactly one of them differs
      // from the base. If mine agrees with the base, theirs made the change.
      const changerOf = (text: string) => (sides.mine.has(text) === base.has(text) ? "theirs" : "mine")
      const conflicts = new Set(
        names.map(iri).filter(name => {
          const changers = differing.filter(text => itemsOf(text).includes(name)).map(changerOf)
          return changers.includes("mine") && changers.includes("theirs")
        }),
      )
      // All items of a text have to let it stay. A chosen side decides by whether it states the
      // text, and without a conflict the remover of an item counts as chosen. "both" keeps
      // everything of an item that one side removed; for other items the change simply happens, so
      // an added text stays and a removed one goes.
      const stays = (text: string) =>
        itemsOf(text).every(item => {
          const remover = removerOf(item)
          const choice = conflicts.has(item) ? choices.get(item)! : (remover ?? "both")
          if (choice !== "both") return sides[choice].has(text)
          return remover !== undefined || sides[changerOf(text)].has(text)
        })
      const expected = statements.filter(text =>
        differing.includes(text) ? stays(text) : sides.mine.has(text),
      )

      const found = settled(base, sides.mine, sides.theirs, item => choices.get(item)!)
      expect(found).toEqual({ conflicts, result: new Set(expected) })
      // Nobody comes back as a bare name.
      for (const text of found.result)
        for (const name of namesIn(text)) expect(found.result).toContain(declarationOf(name))
    }
  },
)

test("people read what a draft has changed, what a pull brings and what they have to choose", () => {
  const version = (name: string): Axiom => ({ type: "VersionIri", iri: iri(name) })
  const rule: Axiom = {
    type: "SubClassOf",
    subClass: { type: "ObjectComplementOf", operand: iri("A") },
    superClass: iri("B"),
  }
  const [former, same] = [
    [labelled("B", "Bee"), version("1")],
    [declared("A"), declared("B"), below("B", "A")],
  ]
  // Three conflicts come out of this: B has another label on each side, so has the version, and
  // theirs removed C while mine put New below it. Other is new in theirs alone.
  const [mine, theirs] = sidesOf(
    statedBy([...same, ...former, declared("C")]),
    statedBy([
      ...[...same, declared("C"), labelled("B", "Bumblebee"), version("2")],
      ...[declared("New"), below("New", "C"), rule],
    ]),
    statedBy([...same, labelled("B", "Wasp"), version("3"), declared("Other")]),
  )
  const compared = {
    draft: new NamedOntology(mine.ontology),
    shared: new NamedOntology(theirs.ontology),
    mine: mine.changed,
    theirs: theirs.changed,
  }

  // What differs comes first. An entity has one name, so that the same axiom reads the same on both sides.
  const bee = {
    mine: ['Bumblebee rdfs:label "Bumblebee"', "Class: Bumblebee", "Bumblebee SubClassOf A"],
    theirs: ['Bumblebee rdfs:label "Wasp"', "Class: Bumblebee", "Bumblebee SubClassOf A"],
  }
  // `New SubClassOf C` is listed under C as well as under New, because theirs removed C and the
  // axiom depends on it. Theirs has nothing to say about C, hence the empty lists below.
  const [used, added] = [
    ["New SubClassOf C", "Class: C"],
    ["Class: New", "New SubClassOf C"],
  ]
  const versions = {
    field: "versionIri",
    baselineValue: iri("1"),
    yourValue: iri("2"),
    publicValue: iri("3"),
  }
  expect(atOnce(draftDiff(compared))).toMatchObject({
    publicChangedSinceDraft: true,
    conflictCount: 3,
    changes: [
      { entityLabel: "Bumblebee", change: "changed", yourAxioms: bee.mine, publicAxioms: bee.theirs },
      { entityLabel: "C", change: "changed", yourAxioms: used, publicAxioms: [], conflict: true },
      { entityLabel: "New", change: "added", yourAxioms: added, publicAxioms: [], conflict: false },
    ],
    header: [{ ...versions, conflict: true }],
    otherAxioms: { added: 1, removed: 0, items: [{ axiom: "not A SubClassOf Bumblebee", change: "added" }] },
  })
  expect(atOnce(pullAnalysis(compared))).toMatchObject({
    safeChanges: [{ entityIri: iri("Other"), kind: "public_only", publicAxioms: "Class: Other" }],
    conflicts: expect.arrayContaining([
      expect.objectContaining({ entityIri: iri("C"), kind: "different", yourAxioms: used.join("\n") }),
      expect.objectContaining({ entityIri: "header:versionIri", kind: "header", field: "versionIri" }),
    ]),
    draftOnlyCount: 1,
  })
  expect(atOnce(publishConflicts(compared, item => (item === iri("B") ? "Olga" : undefined)))).toContainEqual(
    {
      entityIRI: iri("B"),
      entityLabel: "Bumblebee",
      changedBy: "Olga",
      yourAxioms: bee.mine.join("\n"),
      mainAxioms: bee.theirs.join("\n"),
    },
  )
})
