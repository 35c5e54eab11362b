import type { Facet, Iri, Literal } from "../../owl/axioms.ts"
import { owl, rdf, rdfs, xsd } from "../../owl/vocabulary.ts"
import { isXmlName } from "../../owl/xmlText.ts"
import { type Fraction, type Point, type Region, ValueSet } from "./ValueSet.ts"

/** A data value: literals that are written differently may have the same. */
export interface DataValue {
  readonly region: Region
  readonly point: Point
}

/** Texts by the strictest of these datatypes that they belong to: each lies within the one before it. */
const textTypes: readonly (readonly [datatype: Iri, isIn: (text: string) => boolean])[] = [
  [xsd("string"), () => true],
  [xsd("normalizedString"), text => !/[\t\n\r]/.test(text)],
  [xsd("token"), text => !/^ | $| {2}/.test(text)],
  [xsd("NMTOKEN"), text => text !== "" && isXmlName(`a${text.replaceAll(":", "")}`)],
  [xsd("Name"), text => isXmlName(text.replaceAll(":", "_"))],
  [xsd("NCName"), text => !text.includes(":")],
  [xsd("language"), text => /^[a-z]{1,8}(-[a-z\d]{1,8})*$/i.test(text)],
]
const textRegions = textTypes.map((_, index) => `text ${index}`)

function textValue(text: string): DataValue {
  const strictest = textTypes.findIndex(([, isIn]) => !isIn(text))
  return { region: textRegions.at(strictest < 0 ? -1 : strictest - 1)!, point: text }
}

/** All numbers that are no floating point numbers, by how they can be written. */
const numberRegions = ["integer", "decimal", "rational", "irrational"] as const

function fractionOf(text: string): Fraction | undefined {
  const parts = /^([+-]?)(\d*)(?:\.(\d*))?(?:\/(\d+))?$/.exec(text)
  if (!parts || !/\d/.test(text)) return undefined
  const [, sign, before = "", after = "", divisor = "1"] = parts
  const upper = BigInt(`${before}${after}`) * (sign === "-" ? -1n : 1n)
  const lower = 10n ** BigInt(after.length) * BigInt(divisor)
  if (lower === 0n) return undefined
  const divide = (one: bigint, other: bigint): bigint => (other === 0n ? one : divide(other, one % other))
  const common = divide(upper < 0n ? -upper : upper, lower)
  return { upper: upper / common, lower: lower / common }
}

function regionOf({ lower }: Fraction): Region {
  if (lower === 1n) return "integer"
  let rest = lower
  for (const factor of [2n, 5n]) while (rest % factor === 0n) rest /= factor
  return rest === 1n ? "decimal" : "rational"
}

function numberValue(number: Fraction): DataValue {
  const region = regionOf(number)
  return { region, point: region === "integer" ? number.upper : number }
}

/** All numbers on one side of another one. */
function numbersBeyond(number: Fraction, side: "below" | "above", isIncluded: boolean): ValueSet {
  const { upper, lower } = number
  const own = regionOf(number)
  const floor = upper / lower - (upper % lower < 0n ? 1n : 0n)
  const integers =
    own === "integer"
      ? ValueSet.beyond("integer", upper, side, isIncluded)
      : ValueSet.beyond("integer", floor, side, side === "below")
  // Where the number itself does not belong to a region, it is all the same whether it is included.
  return numberRegions
    .slice(1)
    .map(region => ValueSet.beyond(region, number, side, region === own ? isIncluded : side === "above"))
    .reduce((one, other) => one.or(other), integers)
}

/** Floating point numbers in their order: whole numbers, of which 0 is the plain zero and -1 the negative one. */
function placeOf(number: number, type: "float" | "double"): bigint {
  const view = new DataView(new ArrayBuffer(8))
  if (type === "float") view.setFloat32(0, number)
  else view.setFloat64(0, number)
  const bits = type === "float" ? BigInt(view.getInt32(0)) : view.getBigInt64(0)
  const magnitude = bits & (type === "float" ? 0x7fff_ffffn : 0x7fff_ffff_ffff_ffffn)
  return bits < 0n ? -magnitude - 1n : magnitude
}

function floatOf(text: string): number | undefined {
  const special = { INF: Infinity, "+INF": Infinity, "-INF": -Infinity, NaN: Number.NaN }[text]
  if (special !== undefined) return special
  return /^[+-]?(\d+(?:\.\d*)?|\.\d+)(e[+-]?\d+)?$/i.test(text) ? Number(text) : undefined
}

const notANumber = "not a number"

function floatValue(text: string, type: "float" | "double"): DataValue | undefined {
  const number = floatOf(text)
  if (number === undefined) return undefined
  return Number.isNaN(number)
    ? { region: notANumber, point: type }
    : { region: type, point: placeOf(number, type) }
}

function allFloats(type: "float" | "double"): ValueSet {
  return ValueSet.beyond(type, placeOf(-Infinity, type), "above", true)
    .and(ValueSet.beyond(type, placeOf(Infinity, type), "below", true))
    .or(ValueSet.of(notANumber, type))
}

function integersBetween(from: bigint | undefined, to: bigint | undefined): ValueSet {
  const least = from === undefined ? [] : [ValueSet.beyond("integer", from, "above", true)]
  const most = to === undefined ? [] : [ValueSet.beyond("integer", to, "below", true)]
  return [...least, ...most].reduce((one, other) => one.and(other), ValueSet.all(["integer"]))
}

const time = String.raw`(\d\d:\d\d:\d\d)(?:\.(\d+))?`
const zone = String.raw`(Z|[+-]\d\d:\d\d)?`
const year = String.raw`(-?\d{4,})`
/** Times and dates by their parts: a fraction of a second may end with zeros, and the zone of Greenwich has three names. */
const timePatterns: Readonly<Record<string, RegExp>> = Object.fromEntries(
  Object.entries({
    dateTime: `${year}-(\\d\\d)-(\\d\\d)T${time}${zone}`,
    date: `${year}-(\\d\\d)-(\\d\\d)${zone}`,
    time: `${time}${zone}`,
    gYearMonth: `${year}-(\\d\\d)${zone}`,
    gYear: `${year}${zone}`,
    gMonthDay: `--(\\d\\d)-(\\d\\d)${zone}`,
    gMonth: `--(\\d\\d)${zone}`,
    gDay: `---(\\d\\d)${zone}`,
  }).map(([name, pattern]) => [name, new RegExp(`^${pattern}$`)]),
)
/** Those that have an order, each with the region of those values that name their zone. */
const timelines: ReadonlyMap<string, Region> = new Map(
  ["dateTime", "date", "gYearMonth", "gYear"].map(name => [name, `${name} with its zone`]),
)
const hour = 3600n

interface Moment {
  /** Seconds since the year 0, as if without a zone those of Greenwich were meant. */
  readonly seconds: bigint
  readonly fraction: string
  readonly zone: string
}

function momentOf(text: string, name: string): Moment | undefined {
  const parts = timePatterns[name]!.exec(text)?.slice(1)
  if (!parts) return undefined
  const zone = (parts.pop() ?? "").replace(/^[+-]00:00$/, "Z")
  const [year = "0", month = "1", day = "1", clock = "00:00:00", fraction = ""] = parts
  const inSeconds = (text: string) =>
    text.split(":").reduce((sum, part, index) => sum + (BigInt(part) * hour) / 60n ** BigInt(index), 0n)
  // Counted from March, the day that some years have more comes last.
  const months = BigInt(year) * 12n + BigInt(month) - 3n + 4_800_000n * 12n
  const [years, since] = [months / 12n, months % 12n]
  const days =
    years * 365n + years / 4n - years / 100n + years / 400n + (since * 153n + 2n) / 5n + BigInt(day)
  const offset = zone.length > 1 ? inSeconds(zone.slice(1)) * (zone.startsWith("-") ? 1n : -1n) : 0n
  return {
    seconds: days * 24n * hour + inSeconds(clock) + offset,
    fraction: fraction.replace(/(?<!0)0+$/, ""),
    zone,
  }
}

/** A text whose order is that of time. At the same moment, what begins with `end` comes last. */
function pointOf({ seconds, fraction }: Moment, zone: string): string {
  return `${`${seconds}`.padStart(20, "0")}.${fraction} ${zone}`
}
const end = "~"

function timeValue(text: string, name: string): DataValue | undefined {
  const timeline = timelines.get(name)
  if (timeline) {
    const moment = momentOf(text, name)
    return moment && { region: moment.zone ? timeline : name, point: pointOf(moment, moment.zone) }
  }
  const parts = timePatterns[name]!.exec(text)?.slice(1)
  // What ends a day and what begins the next one may be the same.
  if (!parts || text.includes("24:00:00")) return undefined
  const plain = parts.map(part => (part ?? "").replace(/^[+-]00:00$/, "Z"))
  if (name === "time") plain[1] = plain[1]!.replace(/(?<!0)0+$/, "")
  return { region: name, point: plain.join(" ") }
}

/** All times on one side of another one. Where only one of two names its zone, they may lie 14 hours apart. */
function timesBeyond(limit: Moment, name: string, side: "below" | "above", isIncluded: boolean): ValueSet {
  const [own, other] = limit.zone ? [timelines.get(name)!, name] : [name, timelines.get(name)!]
  const beyond = (region: Region, moment: Moment, isFrom: boolean) => {
    const isFirst = region === name || (side === "above") === isFrom
    return ValueSet.beyond(region, pointOf(moment, isFirst ? "" : end), side, isFrom)
  }
  const shift = side === "above" ? 14n * hour : -14n * hour
  return beyond(own, limit, isIncluded).or(beyond(other, { ...limit, seconds: limit.seconds + shift }, false))
}

const bytes: Readonly<Record<string, (text: string) => string | undefined>> = {
  hexBinary: text => (/^([\da-f]{2})*$/i.test(text) ? text.toUpperCase() : undefined),
  base64Binary(text) {
    const plain = text.replaceAll(" ", "")
    return /^[\w+/]*={0,2}$/.test(plain) && plain.length % 4 === 0
      ? Buffer.from(plain, "base64").toString("base64")
      : undefined
  },
  anyURI: text => text,
}

const real = ValueSet.all(numberRegions)
const text = ValueSet.all(textRegions)
const [least, most] = [(bits: bigint) => -(2n ** bits), (bits: bigint) => 2n ** bits - 1n]

/** The values of each datatype that is understood. */
const datatypes: ReadonlyMap<Iri, ValueSet> = new Map([
  [owl("real"), real],
  [owl("rational"), ValueSet.all(["integer", "decimal", "rational"])],
  [xsd("decimal"), ValueSet.all(["integer", "decimal"])],
  [xsd("integer"), integersBetween(undefined, undefined)],
  [xsd("nonNegativeInteger"), integersBetween(0n, undefined)],
  [xsd("positiveInteger"), integersBetween(1n, undefined)],
  [xsd("nonPositiveInteger"), integersBetween(undefined, 0n)],
  [xsd("negativeInteger"), integersBetween(undefined, -1n)],
  [xsd("long"), integersBetween(least(63n), most(63n))],
  [xsd("int"), integersBetween(least(31n), most(31n))],
  [xsd("short"), integersBetween(least(15n), most(15n))],
  [xsd("byte"), integersBetween(least(7n), most(7n))],
  [xsd("unsignedLong"), integersBetween(0n, most(64n))],
  [xsd("unsignedInt"), integersBetween(0n, most(32n))],
  [xsd("unsignedShort"), integersBetween(0n, most(16n))],
  [xsd("unsignedByte"), integersBetween(0n, most(8n))],
  [xsd("float"), allFloats("float")],
  [xsd("double"), allFloats("double")],
  [xsd("boolean"), ValueSet.of("boolean", 0n).or(ValueSet.of("boolean", 1n))],
  ...textTypes.map(([type], index): [Iri, ValueSet] => [type, ValueSet.all(textRegions.slice(index))]),
  [rdf("langString"), ValueSet.all(["text in a language"])],
  [rdf("PlainLiteral"), text.or(ValueSet.all(["text in a language"]))],
  [rdf("XMLLiteral"), ValueSet.all(["XMLLiteral"])],
  ...[...Object.keys(bytes), ...Object.keys(timePatterns)].map((name): [Iri, ValueSet] => [
    xsd(name),
    ValueSet.all([name, ...(timelines.has(name) ? [timelines.get(name)!] : [])]),
  ]),
  [xsd("dateTimeStamp"), ValueSet.all([timelines.get("dateTime")!])],
  [xsd("duration"), ValueSet.all(["duration"])],
])

/** All values of all these. */
export const everything = [...datatypes.values()].reduce((one, other) => one.or(other))

/** Undefined for datatypes that an ontology defines itself. */
export function valuesOfDatatype(datatype: Iri): ValueSet | undefined {
  return datatype === rdfs("Literal") ? everything : datatypes.get(datatype)
}

/** All values that are in none of the set's. */
export function otherValues(set: ValueSet): ValueSet {
  return everything.without(set)
}

const comparisons: ReadonlyMap<Iri, readonly ["below" | "above", boolean]> = new Map([
  [xsd("minInclusive"), ["above", true]],
  [xsd("minExclusive"), ["above", false]],
  [xsd("maxInclusive"), ["below", true]],
  [xsd("maxExclusive"), ["below", false]],
])

/** The values that a facet leaves; undefined for those that are not understood. */
export function valuesWithin({ facet, value: { value, datatype = "" } }: Facet): ValueSet | undefined {
  const comparison = comparisons.get(facet)
  if (!comparison) return undefined
  const [side, isIncluded] = comparison
  if (datatype === xsd("float") || datatype === xsd("double")) {
    const type = datatype === xsd("float") ? "float" : "double"
    const number = floatOf(collapsed(value))
    if (number === undefined || Number.isNaN(number)) return undefined
    // Both zeros are equally large.
    const zero = (side === "above") === isIncluded ? -0 : 0
    return allFloats(type).and(ValueSet.beyond(type, placeOf(number || zero, type), side, isIncluded))
  }
  const name = datatype === xsd("dateTimeStamp") ? "dateTime" : datatype.slice(xsd("").length)
  if (datatype === xsd(name) && timelines.has(name)) {
    const moment = momentOf(collapsed(value), name)
    return moment && timesBeyond(moment, name, side, isIncluded)
  }
  const number = isNumeric(datatype) ? fractionOf(collapsed(value)) : undefined
  return number && numbersBeyond(number, side, isIncluded)
}

function isNumeric(datatype: Iri): boolean {
  return datatypes.get(datatype)?.isWithin(real) === true
}

/** Undefined where it is not known which other literals mean the same, or when the text is none of the datatype. */
export function readValue({ value, language, datatype = xsd("string") }: Literal): DataValue | undefined {
  if (language) return { region: "text in a language", point: `${value}@${language.toLowerCase()}` }
  const known = read(value, datatype)
  const isOfType = known && ValueSet.of(known.region, known.point).isWithin(datatypes.get(datatype)!)
  return isOfType ? known : undefined
}

/** Without the white space that does not count. A no-break space does. */
function collapsed(text: string): string {
  return text.replace(/[ \t\n\r]+/g, " ").replace(/^ | $/g, "")
}

function read(value: string, datatype: Iri): DataValue | undefined {
  if (isNumeric(datatype)) {
    const number = fractionOf(collapsed(value))
    return number && numberValue(number)
  }
  const name = datatype.slice(xsd("").length)
  if (textTypes.some(([type]) => type === datatype)) {
    const isPlain = datatype === xsd("string") || datatype === xsd("normalizedString")
    return textValue(isPlain ? value : collapsed(value))
  }
  if (datatype === rdf("PlainLiteral")) {
    const end = value.lastIndexOf("@")
    const [words, language] = end < 0 ? [value, ""] : [value.slice(0, end), value.slice(end + 1)]
    return readValue({ value: words, ...(language && { language }) })
  }
  const trimmed = collapsed(value)
  if (name === "float" || name === "double") return floatValue(trimmed, name)
  if (name === "boolean") {
    const place = ["false", "true", "0", "1"].indexOf(trimmed)
    return place < 0 ? undefined : { region: name, point: BigInt(place % 2) }
  }
  if (datatype === xsd("dateTimeStamp")) return timeValue(trimmed, "dateTime")
  if (!datatype.startsWith(xsd(""))) return undefined
  if (Object.hasOwn(timePatterns, name)) return timeValue(trimmed, name)
  const point = Object.hasOwn(bytes, name) ? bytes[name]!(trimmed) : undefined
  return point === undefined ? undefined : { region: name, point }
}
