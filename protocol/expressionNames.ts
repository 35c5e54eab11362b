/** The words of the Manchester syntax, and how names stand beside them. */

/** These want a number behind them. */
export const cardinalityWords = ["min", "max", "exactly"] as const

/** What stands between a property and what it leads to. */
export const quantifierWords = ["some", "only", "value", "Self", ...cardinalityWords] as const

/** All that joins names to a class expression. */
export const manchesterKeywords = [...quantifierWords, "and", "or", "not", "that", "inverse"] as const

/** What restricts the values of a datatype, beside signs such as ">=". */
export const facetWords = [
  "length",
  "minLength",
  "maxLength",
  "pattern",
  "totalDigits",
  "fractionDigits",
  "langRange",
] as const

/** What can hold of a property as such; of a data property only the first. */
export const characteristics = [
  "Functional",
  "InverseFunctional",
  "Transitive",
  "Symmetric",
  "Asymmetric",
  "Reflexive",
  "Irreflexive",
] as const

/** Words that mean something else in an expression unless they stand in quotes. */
const reserved = new Set(
  [...manchesterKeywords, ...facetWords, "Thing", "Nothing", "true", "false"].map(word => word.toLowerCase()),
)

/** A label as expressions hold it: in quotes only where it would otherwise fall apart or mean something else. */
export function quotedWhereNeeded(label: string): string {
  const isPlain = /^[\p{L}\p{N}_.-][\p{L}\p{N}_.'’-]*$/u.test(label) && !reserved.has(label.toLowerCase())
  return isPlain ? label : `'${label.replace(/['\\]/g, "\\$&")}'`
}
