import { type Axiom, axiomFields, expressionFields, type Field, type Iri } from "./axioms.ts"

const fields: Readonly<Record<string, readonly Field[]>> = { ...axiomFields, ...expressionFields }

/** The same axiom or expression with another IRI for one entity; texts stay as they are. */
export function replaceIri<Part>(part: Part, oldIri: Iri, iri: Iri): Part {
  return replaceIris(part, new Map([[oldIri, iri]]))
}

/** The same for several at once. */
export function replaceIris<Part>(part: Part, names: ReadonlyMap<Iri, Iri>): Part
export function replaceIris(part: unknown, names: ReadonlyMap<Iri, Iri>): unknown {
  if (names.size === 0) return part
  if (typeof part === "string") return names.get(part) ?? part
  if (Array.isArray(part)) return part.map(member => replaceIris(member, names))
  if (typeof part !== "object" || part === null) return part
  const type = "type" in part && typeof part.type === "string" ? part.type : undefined
  // A literal has no type and no property; only its datatype is an entity.
  const isLiteral = type === undefined && !("property" in part)
  const texts = isLiteral
    ? ["value", "language"]
    : ["type", ...(fields[type ?? ""] ?? []).filter(([, role]) => role === "text").map(([name]) => name)]
  return Object.fromEntries(
    Object.entries(part).map(([name, value]) => [
      name,
      texts.includes(name) ? value : replaceIris(value, names),
    ]),
  )
}

/** Whether an axiom or expression names the entity. */
export function namesEntity(part: Axiom | object | string, iri: Iri): boolean {
  return JSON.stringify(replaceIri(part, iri, `${iri} `)) !== JSON.stringify(part)
}
