/*
 * Tells from its written form whether a text is a value of a datatype, and which facets may
 * restrict that datatype. Both answers come from one table of patterns and ranges, looked up by
 * IRI. A datatype missing there is let through: its texts count as values and its facets as
 * allowed. The functions that look for faults build on these lookups and return a sentence for
 * people, or undefined when they find nothing.
 */
import type { Iri, Literal } from "./axioms.ts"
import { quoted } from "./SyntaxFault.ts"
import { namespaces, owl, rdf, rdfs, xsd } from "./vocabulary.ts"

/** What restricts the values of a datatype, as expressions write it. */
const facets: ReadonlyMap<string, Iri> = new Map([
  [">=", xsd("minInclusive")],
  [">", xsd("minExclusive")],
  ["<=", xsd("maxInclusive")],
  ["<", xsd("maxExclusive")],
  ...["length", "minLength", "maxLength", "pattern", "totalDigits", "fractionDigits"].map(
    word => [word, xsd(word)] as const,
  ),
  ["langRange", rdf("langRange")],
])

const order = [">=", ">", "<=", "<"]
const lengths = ["length", "minLength", "maxLength"]

interface Datatype {
  /**
   * Words such as ">=", not IRIs: an IRI has to go through `facetWord` before it is looked for
   * here.
   */
  readonly facets: readonly string[]
  readonly isValue: (text: string) => boolean
}

/**
 * The group makes both anchors hold for the whole pattern: without it, "true|false|1|0" would also
 * accept "true story".
 */
const like = (pattern: string) => {
  const whole = new RegExp(`^(?:${pattern})$`, "u")
  return (text: string) => whole.test(text)
}

const isInteger = like("[+-]?\\d+")
/**
 * Both limits belong to the range, and a missing one leaves that side open. BigInt keeps the
 * limits of 64 bits exact, which a number could not.
 */
const integers = (from?: bigint, to?: bigint): Datatype => ({
  facets: order,
  isValue(text) {
    if (!isInteger(text)) return false
    // BigInt throws on a leading "+", though the pattern allows it.
    const number = BigInt(text.replace("+", ""))
    return (from === undefined || number >= from) && (to === undefined || number <= to)
  },
})
/**
 * 8 bits give -128 to 127.
 */
const signed = (bits: bigint) => integers(-(2n ** (bits - 1n)), 2n ** (bits - 1n) - 1n)
const unsigned = (bits: bigint) => integers(0n, 2n ** bits - 1n)

/**
 * "1." and ".5" fit, a lone "." does not. It has no anchors, so that `floating` can put an
 * exponent behind it.
 */
const number = "[+-]?(?:\\d+(?:\\.\\d*)?|\\.\\d+)"
const floating = like(`${number}(?:[eE][+-]?\\d+)?|[+-]?INF|NaN`)
const text = (isValue: Datatype["isValue"] = () => true): Datatype => ({
  facets: [...lengths, "pattern"],
  isValue,
})

/**
 * A year of more than four digits must not begin with 0: "0044" and "12020" fit, "02020" does not.
 */
const year = "-?(?:[1-9]\\d{3,}|0\\d{3})"
const month = "(?:0[1-9]|1[0-2])"
const day = "(?:0[1-9]|[12]\\d|3[01])"
/**
 * 24:00:00 is the end of a day, so its fraction can have nothing but zeros.
 */
const clock = "(?:(?:[01]\\d|2[0-3]):[0-5]\\d:[0-5]\\d(?:\\.\\d+)?|24:00:00(?:\\.0+)?)"
const zone = "(?:Z|[+-](?:0\\d|1[0-3]):[0-5]\\d|[+-]14:00)"
const days = "\\d+D"
/**
 * The lookahead demands a number behind the "T", which is why "P1YT" is no duration.
 */
const hours = "T(?=\\d)(?:\\d+H)?(?:\\d+M)?(?:\\d+(?:\\.\\d+)?S)?"
/**
 * The pattern alone lets through 31 days in any month, so the calendar has the last word.
 */
const time = (pattern: string): Datatype => {
  const isWritten = like(pattern)
  return { facets: order, isValue: value => isWritten(value) && isInCalendar(value) }
}

/**
 * `NCName` is made from this by taking out every colon, so a group written "(?:" here would break
 * it.
 */
const names = "[\\p{L}_:][\\p{L}\\p{M}\\p{N}_:.·-]*"

/** Nothing is written as one of these: the first leaves open what a value is, and the other asks for its language. */
const unwritten: Datatype = { facets: [], isValue: () => false }

/** The datatypes of OWL 2. */
const owlDatatypes: ReadonlyMap<Iri, Datatype> = new Map([
  [rdfs("Literal"), unwritten],
  [rdf("langString"), unwritten],
  [owl("real"), { facets: order, isValue: () => false }],
  [owl("rational"), { facets: order, isValue: like("[+-]?\\d+(?:\\s*/\\s*0*[1-9]\\d*)?") }],
  [xsd("decimal"), { facets: order, isValue: like(number) }],
  [xsd("integer"), integers()],
  [xsd("nonNegativeInteger"), integers(0n)],
  [xsd("positiveInteger"), integers(1n)],
  [xsd("nonPositiveInteger"), integers(undefined, 0n)],
  [xsd("negativeInteger"), integers(undefined, -1n)],
  [xsd("long"), signed(64n)],
  [xsd("int"), signed(32n)],
  [xsd("short"), signed(16n)],
  [xsd("byte"), signed(8n)],
  [xsd("unsignedLong"), unsigned(64n)],
  [xsd("unsignedInt"), unsigned(32n)],
  [xsd("unsignedShort"), unsigned(16n)],
  [xsd("unsignedByte"), unsigned(8n)],
  [xsd("double"), { facets: order, isValue: floating }],
  [xsd("float"), { facets: order, isValue: floating }],
  [rdf("PlainLiteral"), { facets: [...lengths, "pattern", "langRange"], isValue: () => true }],
  [xsd("string"), text()],
  [xsd("normalizedString"), text()],
  [xsd("token"), text()],
  [xsd("language"), text(like("[A-Za-z]{1,8}(?:-[A-Za-z0-9]{1,8})*"))],
  [xsd("Name"), text(like(names))],
  [xsd("NCName"), text(like(names.replaceAll(":", "")))],
  [xsd("NMTOKEN"), text(like("[\\p{L}\\p{M}\\p{N}_:.·-]+"))],
  [xsd("boolean"), { facets: [], isValue: like("true|false|1|0") }],
  [xsd("hexBinary"), { facets: lengths, isValue: like("(?:[0-9a-fA-F]{2})*") }],
  [
    xsd("base64Binary"),
    { facets: lengths, isValue: value => like("(?:.{4})*(?:.{2}==|.{3}=)?")(value.replace(/\s/g, "")) },
  ],
  [xsd("anyURI"), text(like("\\S*"))],
  [rdf("XMLLiteral"), { facets: [], isValue: () => true }],
  [xsd("dateTime"), time(`${year}-${month}-${day}T${clock}${zone}?`)],
  [xsd("dateTimeStamp"), time(`${year}-${month}-${day}T${clock}${zone}`)],
])

/** These, and the other dates and times of XML Schema. */
const datatypes: ReadonlyMap<Iri, Datatype> = new Map([
  ...owlDatatypes,
  [xsd("date"), time(`${year}-${month}-${day}${zone}?`)],
  [xsd("time"), time(`${clock}${zone}?`)],
  [xsd("gYear"), time(`${year}${zone}?`)],
  [xsd("gYearMonth"), time(`${year}-${month}${zone}?`)],
  [xsd("gMonthDay"), time(`--${month}-${day}${zone}?`)],
  [xsd("gMonth"), time(`--${month}${zone}?`)],
  [xsd("gDay"), time(`---${day}${zone}?`)],
  [xsd("duration"), time(`-?P(?=\\d|T)(?:\\d+Y)?(?:\\d+M)?(?:${days})?(?:${hours})?`)],
  [xsd("yearMonthDuration"), time("-?P(?=\\d)(?:\\d+Y)?(?:\\d+M)?")],
  [xsd("dayTimeDuration"), time(`-?P(?=\\d|T)(?:${days})?(?:${hours})?`)],
])

/** "2021-02-29" looks like a date and is none. */
function isInCalendar(value: string): boolean {
  // Without a year, 2000 stands in, a leap year, so "--02-29" fits. The lookahead keeps the hour
  // of a time zone, as in "2020-11-05:00", from being read as a day. Texts without month and day
  // have nothing to check.
  const [, year = "2000", month, day] = /^(-?\d+)?-{1,2}(\d\d)-(\d\d)(?!:)/.exec(value) ?? []
  if (month === undefined) return true
  // Day 0 of the following month is the last day of this one, as months count from 0 here. The
  // calendar repeats after 400 years, and the remainder keeps years below 100 from being taken for
  // 19xx: 2021 stays 2021 and gives 28 days for February, -44 becomes 1956 and gives 29.
  const lastDay = new Date(Date.UTC(2000 + (Number(year) % 400), Number(month), 0)).getUTCDate()
  return Number(day) <= lastDay
}

/**
 * False for xsd:date and its like, even though `isValueOf` can check them.
 */
export function isOwlDatatype(datatype: Iri): boolean {
  return owlDatatypes.has(datatype)
}

export function facetNamed(word: string): Iri | undefined {
  return facets.get(word)
}

/** As expressions write it. */
export function facetWord(facet: Iri): string {
  // An unknown facet is called by what follows its "#", or by its whole IRI when it has none.
  return [...facets].find(([, iri]) => iri === facet)?.[0] ?? facet.slice(facet.indexOf("#") + 1)
}

/** What can restrict a datatype, the most usual first; of one that is defined elsewhere nobody knows. */
export function facetsOf(datatype: Iri): readonly string[] {
  return datatypes.get(datatype)?.facets ?? [...facets.keys()]
}

/** Blanks around a value don't count. */
export function isValueOf(datatype: Iri, text: string): boolean {
  return datatypes.get(datatype)?.isValue(text.trim()) ?? true
}

/** Why a text is no value of its datatype; undefined when it is one, or when nobody knows. */
export function faultInLiteral({ value, datatype }: Literal): string | undefined {
  // Asked first, because no text passes for this datatype and the usual message would not say what
  // is missing.
  if (datatype === rdf("langString")) return `${quoted(value)} needs a language`
  return datatype === undefined || isValueOf(datatype, value) ? undefined : noValue(value, datatype)
}

/** Why a datatype cannot be restricted by a facet. */
export function faultInRestriction(datatype: Iri, facet: Iri): string | undefined {
  const word = facetWord(facet)
  return facetsOf(datatype).includes(word)
    ? undefined
    : `${shortName(datatype)} cannot be restricted by “${word}”`
}

/** Why a value is no limit for a facet of a datatype. */
export function faultInLimit(datatype: Iri, facet: Iri, { value, ...literal }: Literal): string | undefined {
  const word = facetWord(facet)
  // Lengths and digits are counted, so the limit is a number from 0 up, whatever the restricted
  // datatype is.
  if (/length|digits/i.test(word))
    return isValueOf(xsd("nonNegativeInteger"), value) ? undefined : `${quoted(value)} is no length`
  // A limit without a datatype counts as a string, which has no order: "abc" behind ">=" for
  // xsd:integer gets the message about integers.
  const isOrdered = facetsOf(literal.datatype ?? xsd("string")).includes(word)
  if (order.includes(word) && !isOrdered) return noValue(value, datatype)
  // The limit is measured by its own datatype, not by the one that is restricted.
  return faultInLiteral({ value, ...literal })
}

function noValue(text: string, datatype: Iri): string {
  // The text itself comes first, with its first comma as a point, so "1,5" for xsd:double gets the
  // advice 1.5. After that the first fitting example wins, and where none fits the advice is left
  // out.
  const written = [text.trim().replace(",", "."), ...examples].find(example => isValueOf(datatype, example))
  const advice = written === undefined ? "" : `: write it like ${written}`
  return `${quoted(text)} is no ${shortName(datatype)}${advice}`
}

/** Values of the datatypes that people get wrong; each is shown for the first one that it fits. */
const examples = [
  "http://example.org/wine",
  ..."42 -42 2.50 true 2024-02-29 2024-02-29T14:30:00 2024-02-29T14:30:00Z 14:30:00 2024 2024-02 --02-29 --02 ---29".split(
    " ",
  ),
  ..."P1Y2M P1DT2H en wine 0FB7".split(" "),
]

function shortName(datatype: Iri): string {
  const [prefix, namespace] = Object.entries(namespaces).find(([, each]) => datatype.startsWith(each)) ?? []
  return namespace === undefined ? datatype : `${prefix}:${datatype.slice(namespace.length)}`
}
