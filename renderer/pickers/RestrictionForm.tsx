/*
 * Builds a restriction on a class from a property, a restriction type and a filler. The form holds
 * no state: it draws the choice it is given and reports each edit as a new choice, while the
 * pickers for both sides come in ready-made from the caller. A separate function turns a choice
 * into text, readable labels and structured data, or into null while it is incomplete. The owner
 * of the choice therefore has to store what onChange delivers and run the conversion itself.
 */
import type { ReactNode } from "react"
import type { EntityName } from "../../protocol/entities.ts"
import { iriLocalName } from "../core/iriNames.ts"
import { type ClassAxiomType, cardinalityTypes, type RestrictionData } from "../ontology/classItem.ts"
import { topDataProperty, topObjectProperty } from "../ontology/propertyItem.ts"
import { Field } from "../ui/Field.tsx"
import { Select } from "../ui/Select.tsx"
import { TextInput } from "../ui/TextInput.tsx"

/** A restriction while it is put together. */
export interface RestrictionChoice {
  readonly type: RestrictionData["type"]
  readonly property: EntityName | null
  readonly restrictionType: RestrictionData["restrictionType"]
  /**
   * Kept even while the restriction type does not use it, so the number is still there after
   * switching away and back. The input field stores whole numbers from 0 up: 2.7 becomes 2, -3
   * becomes 0, and an emptied field becomes 0.
   */
  readonly cardinality: number
  readonly filler: EntityName | null
}

/**
 * The pairs of value and label appear in the select in this order. The const assertion gives the
 * values literal types, so that a found entry can be used as a restriction type without a cast.
 */
const restrictionTypes = [
  ["some", "Some (existential)"],
  ["only", "Only (universal)"],
  ["min", "Min (minimum cardinality)"],
  ["max", "Max (maximum cardinality)"],
  ["exactly", "Exactly (exact cardinality)"],
  ["value", "Value (has value)"],
] as const

/** The restriction as a text, with its labels for people, and in parts; null while something is missing. */
export function restrictionFrom(choice: RestrictionChoice, axiomType: ClassAxiomType) {
  const { type, property, restrictionType, filler } = choice
  // Every individual has the top property to every other: that restricts nothing.
  if (!property || !filler || [topObjectProperty, topDataProperty].includes(property.id)) return null
  // Undefined stands for "takes no number". The later checks compare with undefined rather than
  // testing for truth, because 0 is a valid cardinality and has to stay in both the data and the
  // text.
  const cardinality = cardinalityTypes.has(restrictionType) ? choice.cardinality : undefined
  const isDataProperty = type === "dataRestriction"
  const data: RestrictionData = {
    type,
    axiomType,
    propertyIri: property.id,
    restrictionType,
    fillerIri: filler.id,
    isDataProperty,
    ...(cardinality !== undefined && { cardinality }),
  }
  // Joins the parts in Manchester order and leaves out a missing cardinality. hasChild, min, 2 and
  // Person give "hasChild min 2 Person"; with some there is no number, and the result is "hasChild
  // some Person".
  const write = (...names: readonly [property: string, filler: string]) =>
    [names[0], restrictionType, cardinality, names[1]].filter(word => word !== undefined).join(" ")
  // The text is built from the local names of the IRIs, except that the filler of a data
  // restriction goes in by its label. The labels version uses the display labels on both sides.
  return {
    text: write(iriLocalName(property.id), isDataProperty ? filler.label : iriLocalName(filler.id)),
    labels: write(property.label, filler.label),
    data,
  }
}

interface RestrictionFormProps {
  readonly choice: RestrictionChoice
  readonly onChange: (choice: RestrictionChoice) => void
  /**
   * Without it the value type is missing from the select, though a choice that already has that
   * type is not changed.
   */
  readonly offersValue: boolean
  /** The pickers of both sides. */
  readonly property: ReactNode
  readonly filler: ReactNode
}

/** Property, kind of restriction and filler side by side. */
export function RestrictionForm({ choice, onChange, offersValue, property, filler }: RestrictionFormProps) {
  const { restrictionType, cardinality } = choice
  return (
    // A double click opens a branch here; the restriction needs both sides.
    <div
      onDoubleClick={event => event.stopPropagation()}
      className="flex min-h-0 flex-1 flex-col overflow-y-auto"
    >
      <div className="flex min-h-48 flex-1 divide-x divide-line">
        <Column title="Restricted property">{property}</Column>
        <Column title="Restriction filler">{filler}</Column>
      </div>
      <div className="flex shrink-0 flex-wrap items-end gap-3 border-t border-line px-4 py-2">
        <Field label="Restriction type" className="w-60">
          {field => (
            <Select
              {...field}
              value={restrictionType}
              onChange={({ target }) => {
                // The value of a select is a plain string; looking it up in the list turns it into
                // one of the known types, with some as the fallback.
                const [type] = restrictionTypes.find(([type]) => type === target.value) ?? ["some"]
                // An individual is no class, nor the other way round.
                const keepsFiller = (type === "value") === (restrictionType === "value")
                // Going from some to value, or back, clears the filler, and restrictionFrom then
                // returns null until a new one is picked. Going from some to min keeps it.
                onChange({ ...choice, restrictionType: type, ...(!keepsFiller && { filler: null }) })
              }}
            >
              {restrictionTypes
                .filter(([type]) => type !== "value" || offersValue)
                .map(([type, label]) => (
                  <option key={type} value={type}>
                    {label}
                  </option>
                ))}
            </Select>
          )}
        </Field>
        {cardinalityTypes.has(restrictionType) && (
          <Field label="Cardinality" className="w-24">
            {field => (
              <TextInput
                {...field}
                type="number"
                min={0}
                value={cardinality}
                onChange={({ target }) =>
                  onChange({ ...choice, cardinality: Math.max(0, Math.trunc(Number(target.value))) })
                }
              />
            )}
          </Field>
        )}
      </div>
    </div>
  )
}

/**
 * The min-height of zero lets a long picker shrink and scroll within its column instead of
 * stretching the form.
 */
function Column({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section aria-label={title} className="flex min-h-0 min-w-0 flex-1 flex-col">
      <h3 className="shrink-0 px-3 pt-2 text-sm font-medium text-muted">{title}</h3>
      {children}
    </section>
  )
}
