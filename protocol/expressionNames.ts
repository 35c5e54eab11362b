/** Words that mean something else in an expression unless they stand in quotes. */
const keywords = new Set(
  "and or not some only value self min max exactly that inverse thing nothing true false length minlength maxlength pattern totaldigits fractiondigits".split(
    " ",
  ),
)

/** A label as expressions hold it: in quotes only where it would otherwise fall apart or mean something else. */
export function quotedWhereNeeded(label: string): string {
  const isPlain = /^[\p{L}\p{N}_.-][\p{L}\p{N}_.'’-]*$/u.test(label) && !keywords.has(label.toLowerCase())
  return isPlain ? label : `'${label.replace(/['\\]/g, "\\$&")}'`
}
