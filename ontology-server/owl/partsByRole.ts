/*
 * Checks whether the kind of a node fits the role of the field it stands in, and words what
 * belongs there if not. The patterns per role are resolved once, at load, into sets of kinds, so
 * that each check is only a lookup.
 */
import { kindOf, nodeKinds } from "./AxiomTable.ts"
import { expressionFields, type Field, type Role } from "./axioms.ts"

const { NAME, LITERAL, TYPED_LITERAL } = nodeKinds

interface Parts {
  readonly wanted: string
  readonly simple: readonly number[]
  /** The expressions that can stand there. */
  readonly expressions?: RegExp
}

const names = [NAME]
const texts = [LITERAL, TYPED_LITERAL]
/**
 * The patterns divide the expression types by name: `DataSomeValuesFrom` matches under `class`,
 * `DataUnionOf` under `range`. A role without an entry here is not checked.
 */
const parts: Readonly<Partial<Record<Role, Parts>>> = {
  class: {
    wanted: "a class",
    simple: names,
    expressions: /^Object(?!Inverse|Property)|^Data.*(?:From|Value|Cardinality)$/,
  },
  range: { wanted: "a datatype", simple: names, expressions: /^Data(?:typeRestriction|.*Of)$/ },
  objectProperty: { wanted: "an object property", simple: names, expressions: /^ObjectInverseOf$/ },
  dataProperty: { wanted: "a data property", simple: names },
  annotationProperty: { wanted: "an annotation property", simple: names },
  individual: { wanted: "an individual", simple: names },
  literal: { wanted: "a text or number", simple: texts },
  facet: { wanted: "a facet", simple: [], expressions: /^Facet$/ },
  atom: { wanted: "an atom of a rule", simple: [], expressions: /Atom$/ },
  argument: { wanted: "a variable or value", simple: [...names, ...texts], expressions: /^Variable$/ },
  any: { wanted: "a name or value", simple: [...names, ...texts] },
}

const kinds = new Map(
  Object.entries(parts).map(([role, { simple, expressions }]) => {
    // Without a pattern `test` is not called and no type passes, which leaves such a role its
    // simple kinds alone.
    const types = Object.keys(expressionFields).filter(type => expressions?.test(type))
    return [role, new Set([...simple, ...types.map(kindOf)])]
  }),
)

/** What should stand in a field in place of a part of this kind, which no other format could say. */
export function wantedInstead(kind: number, [name, role]: Field): string | undefined {
  // Only the fields `value` and `object` may hold a literal under `any`; elsewhere that role takes
  // names alone.
  if (role === "any" && name !== "value" && name !== "object") return kind === NAME ? undefined : "a name"
  // Comparing with `false` lets an unlisted role through, since its lookup gives undefined.
  return kinds.get(role)?.has(kind) === false ? parts[role]?.wanted : undefined
}
