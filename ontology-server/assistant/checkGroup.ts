/*
 * Checks a group of proposed text edits in two stages and gathers named checks together with a
 * diff to show. readGroup tests the edits against the text, places them and reads which axioms
 * they add and remove. checkChanges takes that result and tests the axioms against a copy of the
 * ontology that has them applied, so it must come second. Both run ordered rules that stop at the
 * first failure, and a group that has failed carries no changes.
 */
import type {
  ProposalCheck,
  ProposalCheckName,
  ProposalDifference,
  ProposedEdit,
} from "../../protocol/routes/assistant.ts"
import { strangersIn } from "../changes/makeEdits.ts"
import { refuseUnwritable, refuseWrongValues } from "../changes/refuseUnwritable.ts"
import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import { entityKinds, Ontology } from "../owl/Ontology.ts"
import { isDisguised, withPlainBlanks } from "../owl/plainSigns.ts"
import { quoted } from "../owl/SyntaxFault.ts"
import { isStandardIri, rdf, rdfs } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { finalLines } from "./finalLines.ts"
import type { KeptText } from "./KeptText.ts"
import { type PlacedEdit, placeEdits } from "./placeEdits.ts"
import { readEdits } from "./readEdits.ts"
import { assistantRefusal } from "./refusals.ts"

const mostText = 1024 * 1024

export interface CheckedGroup {
  readonly diff: readonly ProposalDifference[]
  /** So far. One that failed comes last, since what comes after builds on it. */
  readonly checks: readonly ProposalCheck[]
  /** Missing when the group cannot be applied. */
  readonly changes?: AxiomChanges
  /** The edits in their text, where the group is made of some. */
  readonly placed?: { readonly text: KeptText; readonly edits: readonly PlacedEdit[] }
}

type Fault = string | undefined
/**
 * The function returns what is wrong in words for the reader, or undefined when the rule is kept.
 */
type Rule<Subject> = readonly [name: ProposalCheckName, faultIn: (subject: Subject) => Fault]

/**
 * The order counts: line numbers are known to be whole and not negative before the rules on
 * overlap and original text reckon with them.
 */
const rulesForEdits: readonly Rule<{ readonly edits: readonly ProposedEdit[]; readonly text: KeptText }>[] = [
  ["has_edits", ({ edits }) => (edits.length === 0 ? "The group is empty." : undefined)],
  [
    "single_target_path",
    ({ edits }) => {
      const formats = [...new Set(edits.map(({ targetPath }) => targetPath))]
      return formats.length > 1 ? `The edits are written in ${formats.join(" and ")}.` : undefined
    },
  ],
  [
    "range_well_formed",
    ({ edits, text }) => {
      const wrong = edits.find(({ range: { startLine, lineCount } }) => {
        const isWhole = Number.isInteger(startLine) && Number.isInteger(lineCount)
        // Whatever is inserted behind the last line comes to the end.
        const isBehind = lineCount > 0 && startLine + lineCount > text.lineCount
        return !isWhole || startLine < 0 || lineCount < 0 || isBehind
      })
      return (
        wrong &&
        `The text has ${text.lineCount} lines, not ${wrong.range.lineCount} from line ${wrong.range.startLine}.`
      )
    },
  ],
  [
    "no_intra_group_overlap",
    ({ edits }) => {
      const ranges = edits
        .map(({ range }) => range)
        .toSorted((one, other) => one.startLine - other.startLine || one.lineCount - other.lineCount)
      const meets = ranges.find((range, index) => {
        const before = ranges[index - 1]
        return before && range.startLine < before.startLine + before.lineCount
      })
      // Lines are counted from 0 in the edits and from 1 in messages.
      return meets && `Two edits change line ${meets.startLine + 1}. Make them one.`
    },
  ],
  [
    "size_limits",
    ({ edits }) => {
      // Counted in bytes of UTF-8, not in characters, and over all edits of the group together.
      const size = edits.reduce((total, { newText }) => total + Buffer.byteLength(newText), 0)
      return size > mostText ? "The new text is longer than 1 MB." : undefined
    },
  ],
  [
    "original_text_matches_live",
    ({ edits, text }) => edits.map(edit => otherLine(edit, text)).find(fault => fault !== undefined),
  ],
]

/** Models often count lines wrongly: they are told what stands there. */
function otherLine({ range: { startLine, lineCount }, originalText }: ProposedEdit, text: KeptText): Fault {
  const present = linesOf(text.lines(startLine, lineCount))
  const expected = linesOf(originalText)
  // Going by the longer of the two makes a line that only one side has count as a difference.
  const line = Array.from({ length: Math.max(present.length, expected.length) }).findIndex(
    (_, index) => present[index] !== expected[index],
  )
  if (line < 0) return undefined
  const found = present[line]
  return found === undefined
    ? `The range ends before ${quoted(expected[line]!)}.`
    : `Line ${startLine + line + 1} is ${quoted(found)}.`
}

/** White space at the ends of lines does not count, nor do empty lines at the end. */
function linesOf(text: string): string[] {
  const lines = text.trimEnd()
  // Splitting an empty text would give one empty line instead of none, and an insertion has no
  // lines to compare. Trimming each line also drops the carriage return of Windows line ends.
  return lines === "" ? [] : lines.split("\n").map(line => line.trimEnd())
}

/**
 * The rules compare the ontology without the change, in open, to the one with it, in after.
 */
interface Change {
  readonly open: NamedOntology
  readonly changes: AxiomChanges
  /** The ontology with the change. */
  readonly after: Ontology
  /** What another group of the proposal declares. */
  readonly declaredBeside: ReadonlySet<Iri>
}

const rulesForChanges: readonly Rule<Change>[] = [
  [
    "references_resolve",
    ({ open, changes, declaredBeside }) => {
      const { added } = changes
      // An individual that the change gives a class needs no declaration besides. Axioms of other
      // types put false into the set, which matches no IRI.
      const typed = new Set<unknown>(added.map(axiom => axiom.type === "ClassAssertion" && axiom.individual))
      const unknown = strangersIn(open.ontology, added).filter(
        iri => !typed.has(iri) && !iri.startsWith("_:") && open.names.kindsOf(iri).length === 0,
      )
      // Misspelt words are looked for only when no undeclared name was found, since a default is
      // evaluated only for undefined.
      const [name = misspelt(changes, open.ontology)] = unknown
      if (name === undefined) return undefined
      const written = open.names.short(name)
      return declaredBeside.has(name)
        ? `${written} is declared in another group. Put both into one.`
        : `Nothing declares ${written}.`
    },
  ],
  [
    "no_conflicting_declaration",
    ({ open, changes: { added }, after }) => {
      // An ontology made of the added axioms alone tells as which kinds they use each name.
      const named = Ontology.of(added)
      for (const kind of entityKinds)
        for (const iri of named.entities(kind)) {
          const known = open.names.kindsOf(iri)
          // A name may change its kind if the change takes away all its former ones. If a class
          // stays a class and is also used as an object property, that is a conflict.
          const isKept = known.some(other => after.kindsOf(iri).includes(other))
          if (isKept && !known.includes(kind))
            return `${open.names.short(iri)} is a ${words[known[0]!]} already, no ${words[kind]}.`
        }
      return undefined
    },
  ],
  [
    "complete_reference_coverage",
    ({ open, changes: { removed }, after }) => {
      for (const axiom of removed) {
        if (axiom.type !== "Declaration" || after.kindsOf(axiom.entity).length === 0) continue
        // A declaration under any kind will do, so replacing one kind by another leaves no name
        // behind.
        const isDeclared = entityKinds.some(kind =>
          after.has({ type: "Declaration", kind, entity: axiom.entity }),
        )
        const uses = isDeclared ? 0 : after.nodesNaming(after.table.findName(axiom.entity)).length
        if (uses > 0)
          return `${open.names.short(axiom.entity)} is gone, but ${uses === 1 ? "1 other statement names" : `${uses} other statements name`} it.`
      }
      return undefined
    },
  ],
]

const words = {
  Class: "class",
  ObjectProperty: "relation",
  DataProperty: "data property",
  AnnotationProperty: "annotation property",
  Datatype: "datatype",
  NamedIndividual: "individual",
} as const

/** Words of the language itself that do not exist, such as rdfs:lable: RDF takes whatever it does not know as plain data. */
function misspelt({ added }: AxiomChanges, ontology: Ontology): Iri | undefined {
  return added
    .flatMap(axiom => (axiom.type === "Triple" ? [axiom.predicate, axiom.object] : []))
    .filter(word => typeof word === "string")
    .find(word => isStandardIri(word) && word !== rdf("type") && ontology.naming(word).length === 0)
}

/** Finds out what edits that belong together change in what the ontology says. */
export async function readGroup(
  open: OpenOntology,
  text: KeptText,
  edits: readonly ProposedEdit[],
): Promise<CheckedGroup> {
  const checks = check(rulesForEdits, { edits, text })
  // Edits that failed here cannot be placed, so the diff shows them as they were asked for.
  if (hasFailed(checks)) return { diff: asAsked(edits), checks }
  const placed = { text, edits: placeEdits(text, edits, open.ontology) }
  // Made before the edits are read, so that a group with faulty syntax still has a diff to show.
  const diff = differencesIn(placed)
  try {
    const changes = await readEdits(text, placed.edits, open.ontology, open.format)
    refuseUnwritable(changes, open.format)
    refuseWrongValues(changes, open.ontology)
    refuseDisguised(namesIn(changes.added))
    // This stands in place of the earlier checks, among which has_edits had passed; adding it to
    // them would list the same name twice with opposite results.
    if (changes.added.length + changes.removed.length === 0) return { diff, checks: [changesNothing] }
    const isOutdated = changes.removed.some(axiom => !open.ontology.has(axiom))
    // Both must hold: an axiom to be removed is gone, and the ontology is no longer at the version
    // that the text was made from.
    if (isOutdated && text.sourceVersion !== open.sourceVersion)
      throw assistantRefusal("REVISION_STALE", "Somebody has changed what this proposal changes. Ask again.")
    return { diff, checks: [...checks, { name: "syntax_valid", passed: true }], changes, placed }
  } catch (error) {
    // A plain refusal becomes a failed check that can be shown with the group. Refusals with an
    // errorCode and unexpected errors go on to the caller.
    if (!(error instanceof Refusal) || error.extra.errorCode !== undefined) throw error
    return { diff, checks: [...checks, { name: "syntax_valid", passed: false, detail: error.message }] }
  }
}

/** Whoever reads a proposal must see what it says. */
export function refuseDisguised(names: readonly string[]): void {
  const name = names.find(isDisguised)
  if (name === undefined) return
  const seen = withPlainBlanks(name)
  throw new Refusal(
    "invalid",
    `The name “${seen}” holds invisible or direction-changing signs. Leave them out.`,
  )
}

/** IRIs and labels; other texts may hold whatever their language needs. */
function namesIn(axioms: readonly Axiom[]): readonly string[] {
  const { table } = Ontology.of(axioms)
  const labels = axioms.flatMap(axiom =>
    axiom.type === "AnnotationAssertion" &&
    axiom.property === rdfs("label") &&
    typeof axiom.value !== "string"
      ? [axiom.value.value]
      : [],
  )
  return [...[...table.names()].map(name => table.textAt(name)), ...labels]
}

/** `lines` are those on which the edits will stand. */
function differencesIn(
  { text, edits }: NonNullable<CheckedGroup["placed"]>,
  lines: readonly number[] = edits.map(({ startLine }) => startLine),
): ProposalDifference[] {
  // The lines must be in the order of the edits, as they are matched by index. One line end is
  // dropped from each text, so empty lines before it still show.
  return edits.map(({ lineCount, removed, newText }, index) => ({
    targetPath: text.format,
    startLine: lines[index]!,
    lineCount,
    before: removed.replace(/\r?\n$/, ""),
    after: newText.replace(/\n$/, ""),
  }))
}

const changesNothing: ProposalCheck = {
  name: "has_edits",
  passed: false,
  detail: "These edits change nothing that the ontology says.",
}

/** For edits that find no place in the text. */
export function asAsked(edits: readonly ProposedEdit[]): ProposalDifference[] {
  return edits.map(({ targetPath, range, originalText, newText }) => ({
    targetPath,
    ...range,
    before: originalText,
    after: newText,
  }))
}

/** Whether a group that was read makes sense in the ontology as it stands. */
export async function checkChanges(
  open: OpenOntology,
  { changes, placed, ...group }: CheckedGroup,
  declaredBeside: ReadonlySet<Iri>,
): Promise<CheckedGroup> {
  // The group stopped in readGroup, and its checks already say why.
  if (!changes) return group
  // The change is tried on a copy, so the open ontology stays as it is whatever the rules find.
  const after = open.ontology.copy()
  after.apply(changes)
  const checks = [...group.checks, ...check(rulesForChanges, { open, changes, after, declaredBeside })]
  if (hasFailed(checks) || !placed) return { ...group, checks }
  const lines = await finalLines(open, placed.text, placed.edits, changes, after)
  const moves = placed.edits.flatMap(({ askedLine, move }, index): readonly ProposalCheck[] => {
    const line = lines[index]!
    const detail = `Moved from line ${askedLine + 1}, inside another statement, to line ${line + 1}.`
    return move && line !== askedLine ? [{ name: move, passed: true, detail }] : []
  })
  return { diff: differencesIn(placed, lines), checks: [...checks, ...moves], changes }
}

/** Up to the first that fails. */
function check<Subject>(rules: readonly Rule<Subject>[], subject: Subject): ProposalCheck[] {
  const checks: ProposalCheck[] = []
  for (const [name, faultIn] of rules) {
    const detail = faultIn(subject)
    checks.push({ name, passed: detail === undefined, ...(detail !== undefined && { detail }) })
    // Later rules may rely on earlier ones, and stopping here keeps the failed check last.
    if (detail !== undefined) break
  }
  return checks
}

function hasFailed(checks: readonly ProposalCheck[]): boolean {
  return checks.some(({ passed }) => !passed)
}
