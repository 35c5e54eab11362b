/*
 * Turns SWRL rules written as triples into Rule entries of the axiom table. A first pass over the
 * graph gathers blank nodes typed as Imp and the declarations of variables and built-ins; a second
 * loop reads the body and head of those rules atom by atom. Terms below zero are blank nodes here.
 * A part that cannot be read becomes undefined and makes its atom undefined; a rule without a
 * readable body or head is skipped. For the others, the triples are marked in `expressions.taken`
 * and the result goes to `state`.
 */
import { kindOf } from "../AxiomTable.ts"
import type { Term } from "./Graph.ts"
import type { GraphExpressions } from "./GraphExpressions.ts"
import type { GraphIndex } from "./GraphIndex.ts"

/** Finds the SWRL rules of a graph. A rule with a name of its own, or one not understood, stays as triples. */
export function readRules(
  index: GraphIndex,
  expressions: GraphExpressions,
  annotationsOf: (node: Term) => number[],
  state: (rule: number, node: Term) => void,
): void {
  const { graph } = index
  const { table, words } = graph
  const rules: Term[] = []
  /** By name: the triple that declares a variable or built-in. */
  const declarations = new Map<Term, number>()
  // The scan ends before the first rule is read, because a variable may be declared after the rule
  // that uses it, and `argument` would take it for an individual.
  for (let triple = 0; triple < graph.size; triple++) {
    if (graph.predicates.items[triple] !== words.type) continue
    const subject = graph.subjects.items[triple]!
    const type = graph.objects.items[triple]!
    if (type === words.Imp && subject < 0) rules.push(subject)
    else if (subject >= 0 && (type === words.Variable || type === words.Builtin))
      declarations.set(subject, triple)
  }

  for (const rule of rules) {
    const used: Term[] = []
    const body = readAtoms(index.value(rule, words.body), used)
    const head = readAtoms(index.value(rule, words.head), used)
    // Only undefined stops a rule; an empty array is truthy and goes on. Marking starts after this
    // check, so what a failed rule left in `used` is dropped.
    if (!body || !head) continue
    index.eachTriple(rule, (_, value, triple) => {
      expressions.taken[triple] = 1
      if (value < 0) expressions.take(value)
    })
    // Negative entries are atoms, the others variables and built-ins. A name may come up
    // repeatedly, also in several rules; setting its flag again changes nothing.
    for (const each of used) {
      if (each < 0)
        index.eachTriple(each, (_, value, triple) => {
          expressions.taken[triple] = 1
          if (value < 0) expressions.take(value)
        })
      const declaration = declarations.get(each)
      if (declaration !== undefined) expressions.taken[declaration] = 1
    }
    state(
      table.annotated(table.node(kindOf("Rule"), table.set(body), table.set(head)), annotationsOf(rule)),
      rule,
    )
  }

  /** Adds to `used` what belongs to the rule: atoms, variables, built-ins. */
  function readAtoms(list: Term | undefined, used: Term[]): number[] | undefined {
    if (list === undefined) return undefined
    return expressions.listOf(list, atom => {
      if (atom >= 0) return undefined
      used.push(atom)
      return readAtom(atom, used)
    })
  }

  function readAtom(atom: Term, used: Term[]): number | undefined {
    // The declaration decides: a declared name becomes a Variable node, while the same name
    // without one is read as an individual. Literals stay as they are.
    const argument = (term: Term | undefined) => {
      if (term === undefined) return undefined
      if (term < 0 || !declarations.has(term)) return index.isLiteral(term) ? term : index.individual(term)
      used.push(term)
      return table.node(kindOf("Variable"), term)
    }
    const value = (predicate: Term) => index.value(atom, predicate)
    const nameIn = (predicate: Term) => {
      const term = value(predicate)
      return term !== undefined && index.isName(term) ? term : undefined
    }
    const [first, second] = [value(words.argument1), value(words.argument2)]
    // Compares with undefined instead of testing for truth, since operands are numbers and 0 must
    // not count as absent.
    const make = (type: string, ...operands: readonly (number | undefined)[]) =>
      operands.every(operand => operand !== undefined) ? table.node(kindOf(type), ...operands) : undefined
    const by = (predicate: Term, read: (term: Term) => number | undefined) => {
      const term = value(predicate)
      return term === undefined ? undefined : read(term)
    }
    switch (value(words.type)) {
      case words.ClassAtom:
        return make(
          "ClassAtom",
          by(words.classPredicate, term => expressions.class(term)),
          argument(first),
        )
      case words.DataRangeAtom:
        return make(
          "DataRangeAtom",
          by(words.dataRange, term => expressions.range(term)),
          argument(first),
        )
      case words.IndividualPropertyAtom:
        return make(
          "ObjectPropertyAtom",
          by(words.propertyPredicate, term => expressions.property(term)),
          argument(first),
          argument(second),
        )
      case words.DatavaluedPropertyAtom:
        // The property has to be a name here, whereas an object property above may be an
        // expression such as an inverse.
        return make("DataPropertyAtom", nameIn(words.propertyPredicate), argument(first), argument(second))
      case words.SameIndividualAtom:
        return make("SameIndividualAtom", argument(first), argument(second))
      case words.DifferentIndividualsAtom:
        return make("DifferentIndividualsAtom", argument(first), argument(second))
      case words.BuiltinAtom: {
        const builtIn = nameIn(words.builtin)
        const args = by(words.arguments, term => {
          const members = expressions.listOf(term, argument)
          return members && table.list(members)
        })
        if (builtIn !== undefined) used.push(builtIn)
        return make("BuiltInAtom", builtIn, args)
      }
      default:
        return undefined
    }
  }
}
