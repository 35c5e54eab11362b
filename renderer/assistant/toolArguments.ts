/*
 * Reads and checks the arguments a model gives to a tool against a small JSON schema.
 * coerceToolArguments has to come first, as validateToolArguments converts nothing and would
 * report the text "12" as a fault where an integer is wanted. Both walk the schema recursively and
 * share isOfType, while Fitting derives the matching TypeScript type from the same schema.
 */
import { isRecord } from "../../protocol/checks.ts"
import { parseJson } from "./providers/answers.ts"

/** As much of a JSON schema as the tools need. */
type ParameterSchema =
  | { readonly type: "string"; readonly enum?: readonly string[]; readonly description?: string }
  | { readonly type: "number" | "integer"; readonly description?: string }
  | { readonly type: "array"; readonly items: ParameterSchema; readonly description?: string }
  | ObjectSchema

export interface ObjectSchema {
  readonly type: "object"
  readonly properties: Readonly<Record<string, ParameterSchema>>
  readonly required: readonly string[]
  readonly description?: string
}

/** What an argument is that fits a schema. */
export type Fitting<Schema> = Schema extends { readonly enum: readonly (infer Text)[] }
  ? Text
  : Schema extends { readonly type: "string" }
    ? string
    : Schema extends { readonly type: "number" | "integer" }
      ? number
      : Schema extends { readonly items: infer Items }
        ? readonly Fitting<Items>[]
        : Schema extends {
              readonly properties: infer Properties
              /**
               * Needs literal names, as from "as const": with a plain string[] every property
               * would count as required.
               */
              readonly required: readonly (infer Needed)[]
            }
          ? { readonly [Name in keyof Properties & Needed]: Fitting<Properties[Name]> } & {
              readonly [Name in Exclude<keyof Properties, Needed>]?: Fitting<Properties[Name]>
            }
          : never

const isOfType: Readonly<Record<ParameterSchema["type"], (value: unknown) => boolean>> = {
  string: value => typeof value === "string",
  number: Number.isFinite,
  integer: Number.isInteger,
  array: Array.isArray,
  object: isRecord,
}

/** Models write lists, records and numbers as text at times: reads them where the schema wants no text. */
export function coerceToolArguments(schema: ParameterSchema, given: unknown): unknown {
  const value = typeof given === "string" ? readAs(schema.type, given) : given
  // Works on the parsed value, so text inside a list that itself came as text is read too.
  if (schema.type === "array" && Array.isArray(value))
    return value.map(item => coerceToolArguments(schema.items, item))
  if (schema.type !== "object" || !isRecord(value)) return value
  const coerced = Object.entries(value).map(([name, inner]) => {
    // Own properties only, or an argument named "constructor" would get an inherited function as
    // its schema. Names the schema lacks are kept as they are.
    const property = Object.hasOwn(schema.properties, name) ? schema.properties[name] : undefined
    return [name, property ? coerceToolArguments(property, inner) : inner]
  })
  return Object.fromEntries(coerced)
}

function readAs(type: ParameterSchema["type"], text: string): unknown {
  if (type === "string") return text
  const isNumber = /^\s*-?\d+(\.\d+)?\s*$/.test(text)
  const value = type === "array" || type === "object" ? parseJson(text) : isNumber ? Number(text) : undefined
  // For an integer, "1.0" gives 1, while "12.5" gives 12.5, which does not fit, so the text comes
  // back and is reported later as a string.
  return isOfType[type](value) ? value : text
}

/** Says what is wrong, in words that a model can go by; nothing when the value fits. */
export function validateToolArguments(
  schema: ParameterSchema,
  value: unknown,
  path = "$",
): readonly string[] {
  // A wrong type ends the check of this value; its parts are not looked at.
  if (!isOfType[schema.type](value)) return [`${path}: expected ${schema.type}, got ${typeof value}`]
  if (schema.type === "string" && schema.enum && !schema.enum.includes(String(value)))
    return [`${path}: "${value}" is not one of [${schema.enum.join(", ")}]`]
  if (schema.type === "array" && Array.isArray(value))
    return value.flatMap((item, index) => validateToolArguments(schema.items, item, `${path}[${index}]`))
  if (schema.type !== "object" || !isRecord(value)) return []
  const missing = schema.required
    .filter(name => value[name] === undefined)
    .map(name => `${path}.${name}: missing required field`)
  // Skips absent properties: the required ones are already in missing, and the others may be left
  // out. Null counts as present.
  const faults = Object.entries(schema.properties).flatMap(([name, property]) =>
    value[name] === undefined ? [] : validateToolArguments(property, value[name], `${path}.${name}`),
  )
  return [...missing, ...faults]
}
