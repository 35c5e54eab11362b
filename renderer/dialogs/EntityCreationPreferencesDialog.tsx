/*
 * Edits the preferences for new entities as a draft that the opener holds. Each control builds a
 * complete new preferences object and sends it through onChange, and the opener passes it back to
 * be shown. Only submitting calls onSave. Cancel just closes, so the changes made so far stay in
 * the opener's draft.
 */
import { Settings2 } from "lucide-react"
import {
  defaultEntityCreationPreferences,
  type EntityCreationPreferences,
} from "../core/entityPreferences.tsx"
import { buildEntityIri } from "../ontology/newEntityName.ts"
import { Button } from "../ui/Button.tsx"
import { CheckBox } from "../ui/CheckBox.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Field } from "../ui/Field.tsx"
import { TextInput } from "../ui/TextInput.tsx"

interface EntityCreationPreferencesDialogProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  /** What the controls show. It belongs to the opener, so that a closed dialog keeps what was not saved. */
  readonly preferences: EntityCreationPreferences
  /**
   * Called on each change, with the whole object and not just the changed part.
   */
  readonly onChange: (preferences: EntityCreationPreferences) => void
  readonly onSave: (preferences: EntityCreationPreferences) => void
}

/**
 * Serves only to show what the patterns look like; it has no tie to the open ontology.
 */
const exampleIri = "http://example.org/ontology"

/**
 * The patterns that can be shown by an example. "custom" is missing because it has a radio button
 * with a text field of its own.
 */
const patterns = ["namespace_hash_entity", "namespace_slash_entity", "namespace_entity"] as const

/**
 * The names of the preferences that are plain on/off values. Each key maps to itself if its value
 * is a boolean and to never otherwise, and the lookup at the end joins what is left:
 * autoGenerateIRI stays, customPattern drops out. This lets toggle write target.checked under any
 * of these names.
 */
type Switch = {
  [Name in keyof EntityCreationPreferences]: EntityCreationPreferences[Name] extends boolean ? Name : never
}[keyof EntityCreationPreferences]

/**
 * Drawn in this order. The Switch type rejects a name whose preference is not a boolean.
 */
const behaviour: readonly (readonly [Switch, string])[] = [
  ["expandNewEntities", "Automatically expand parent node after creating subclass"],
  ["selectAfterCreation", "Select newly created entity automatically"],
  ["showParentInDialog", "Show parent class information in creation dialog"],
  ["confirmBeforeDelete", "Confirm before deleting entities"],
  ["enableDragDrop", "Enable drag-and-drop to reorganize class hierarchy"],
]

/**
 * Keys of defaultAnnotations, which also make up the labels, as in rdfs:seeAlso.
 */
const annotations = ["label", "comment", "seeAlso", "isDefinedBy"] as const

/** How the user wants new entities to be made. */
export function EntityCreationPreferencesDialog(props: EntityCreationPreferencesDialogProps) {
  const { isOpen, onClose, preferences, onChange, onSave } = props
  // An early return is allowed here because the component uses no hooks; one added later has to
  // stand above it.
  if (!isOpen) return null
  // Merges one level deep only. A change to defaultAnnotations must therefore bring the complete
  // nested object, as the check boxes below do by spreading the old one; otherwise the other
  // annotations would be lost.
  const change = (changes: Partial<EntityCreationPreferences>) => onChange({ ...preferences, ...changes })
  // Draws a check box for one on/off preference. The name is both the key it reads and the key it
  // writes.
  const toggle = (name: Switch, label: string) => (
    <CheckBox
      key={name}
      label={label}
      checked={preferences[name]}
      onChange={({ target }) => change({ [name]: target.checked })}
    />
  )
  return (
    <DialogFrame
      title="Entity Creation Preferences"
      icon={<Settings2 size={16} className="mt-0.5" />}
      onClose={onClose}
      onSubmit={() => {
        // Saves what is shown, which after "Reset to Defaults" is the defaults; the reset alone
        // changes the draft and saves nothing.
        onSave(preferences)
        onClose()
      }}
      footer={
        <>
          <Button look="quiet" onClick={() => onChange(defaultEntityCreationPreferences)}>
            Reset to Defaults
          </Button>
          <span className="flex-1" />
          <Button onClick={onClose}>Cancel</Button>
          <Button look="primary" type="submit">
            Save Preferences
          </Button>
        </>
      }
    >
      <fieldset className="flex flex-col gap-1.5">
        <legend className="pb-1.5 font-semibold">IRI Generation</legend>
        {toggle("autoGenerateIRI", "Auto-generate IRIs for new entities")}
        {preferences.autoGenerateIRI && <PatternChoice preferences={preferences} change={change} />}
      </fieldset>
      <fieldset className="flex flex-col gap-1.5">
        <legend className="pb-1.5 font-semibold">Default Annotations</legend>
        {toggle("enableAnnotations", "Enable default annotations for new entities")}
        {preferences.enableAnnotations && (
          <fieldset className="pl-5.5">
            <legend className="pb-1 text-sm text-muted">Include these annotations:</legend>
            <div className="flex flex-wrap gap-x-5 gap-y-1 font-mono text-sm">
              {annotations.map(name => (
                <CheckBox
                  key={name}
                  label={`rdfs:${name}`}
                  checked={preferences.defaultAnnotations[name]}
                  onChange={({ target }) =>
                    change({
                      defaultAnnotations: { ...preferences.defaultAnnotations, [name]: target.checked },
                    })
                  }
                />
              ))}
            </div>
          </fieldset>
        )}
      </fieldset>
      <fieldset className="flex flex-col gap-1.5">
        <legend className="pb-1.5 font-semibold">Entity Behavior</legend>
        {behaviour.map(([name, label]) => toggle(name, label))}
      </fieldset>
    </DialogFrame>
  )
}

/**
 * The radio buttons for the shape of generated IRIs, shown only while IRIs are generated
 * automatically. It writes through the change function of the dialog and so keeps no state either.
 */
function PatternChoice({
  preferences,
  change,
}: {
  readonly preferences: EntityCreationPreferences
  readonly change: (changes: Partial<EntityCreationPreferences>) => void
}) {
  // customPattern is kept while another pattern is chosen; its field is then disabled but still
  // shows the text.
  const { iriGenerationPattern: chosen, customPattern } = preferences
  // The props that make a check box one of the radio buttons. The shared name makes them one group
  // for the browser, and checked follows the preference, so exactly the chosen pattern is marked.
  const choice = (pattern: EntityCreationPreferences["iriGenerationPattern"]) => ({
    type: "radio" as const,
    name: "iri-pattern",
    checked: chosen === pattern,
    onChange: () => change({ iriGenerationPattern: pattern }),
  })
  // Each example is built by buildEntityIri from the defaults with only the pattern swapped, so
  // the user's other settings do not affect it. The hint under the custom field changes only if
  // "custom" is chosen and the text lacks {namespace}.
  return (
    <fieldset className="flex flex-col gap-1 pl-5.5">
      <legend className="pb-1 text-sm text-muted">IRI Pattern:</legend>
      {patterns.map(pattern => (
        <CheckBox
          key={pattern}
          {...choice(pattern)}
          className="font-mono text-sm"
          label={buildEntityIri(exampleIri, "EntityName", {
            ...defaultEntityCreationPreferences,
            iriGenerationPattern: pattern,
          })}
        />
      ))}
      <CheckBox {...choice("custom")} label="Custom pattern:" />
      <Field
        label="Custom pattern"
        hidesLabel
        hint={
          chosen === "custom" && !customPattern.includes("{namespace}")
            ? "Without {namespace} it holds only in the ontology that was open when it was typed"
            : "Use {namespace} and {entity} as placeholders"
        }
        className="pl-5.5"
      >
        {field => (
          <TextInput
            {...field}
            className="font-mono"
            placeholder="{namespace}#{entity}"
            disabled={chosen !== "custom"}
            value={customPattern}
            onChange={({ target }) => change({ customPattern: target.value })}
          />
        )}
      </Field>
    </fieldset>
  )
}
