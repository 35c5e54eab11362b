import { createHash } from "node:crypto"
import { isRecord } from "../../protocol/checks.ts"
import { fieldsOf, kindOf } from "../owl/AxiomTable.ts"
import type { Axiom } from "../owl/axioms.ts"

/** The id by which an editor's row names its axiom: the same at every read, whatever annotations the axiom carries. */
export function axiomId(axiom: Axiom): string {
  return `_:ax-${hashOf(axiom)}`
}

/** A condition that is part of a class's definition. */
export function definitionPartId(axiom: Axiom): string {
  return `_:def-${hashOf(axiom)}`
}

/** Whether two expressions mean the same, whatever the order in "A and B". */
export function isSameExpression(one: object | string, other: object | string): boolean {
  return typeof one === "string" || typeof other === "string"
    ? one === other
    : canonical(one) === canonical(other)
}

function hashOf(axiom: Axiom): string {
  return createHash("sha256").update(canonical(axiom)).digest("hex").slice(0, 16)
}

/** Equal for axioms that say the same: neither the order in "A and B" nor annotations count. */
function canonical(part: unknown): string {
  if (!isRecord(part)) return JSON.stringify(part)
  const { type, value, language = "", datatype = "" } = part
  if (typeof type !== "string") return JSON.stringify([value, language, datatype])
  const fields = fieldsOf(kindOf(type)).map(([name, , many]) => {
    const value = part[name]
    if (!Array.isArray(value)) return canonical(value)
    const members = value.map(canonical)
    return `[${(many === "set" ? members.sort() : members).join(" ")}]`
  })
  return `${type}(${fields.join(" ")})`
}
