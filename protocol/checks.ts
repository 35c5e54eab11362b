/** Whether a value whose type nobody has checked is of a type. */
export type Check<Value> = (value: unknown) => value is Value

/** A check for each field; those that may be missing take `optional`. */
type FieldChecks<Fields> = {
  readonly [Name in keyof Fields]-?: undefined extends Fields[Name]
    ? Check<Exclude<Fields[Name], undefined> | undefined>
    : Check<Fields[Name]>
}

export const isAnything: Check<unknown> = (_value): _value is unknown => true
export const isText: Check<string> = value => typeof value === "string"
export const isNumber: Check<number> = value => typeof value === "number"

export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null && !Array.isArray(value)
}

export function optional<Value>(check: Check<Value>): Check<Value | undefined> {
  return (value): value is Value | undefined => value === undefined || check(value)
}

export function oneOf<const Value>(...values: readonly Value[]): Check<Value> {
  const known: readonly unknown[] = values
  return (value): value is Value => known.includes(value)
}

export function listOf<Item>(check: Check<Item>): Check<readonly Item[]> {
  return (value): value is readonly Item[] => Array.isArray(value) && value.every(item => check(item))
}

/** Further fields do no harm. */
export function recordOf<Fields extends object>(checks: FieldChecks<Fields>): Check<Fields> {
  const each = Object.entries<Check<unknown>>(checks)
  return (value): value is Fields => isRecord(value) && each.every(([name, check]) => check(value[name]))
}
