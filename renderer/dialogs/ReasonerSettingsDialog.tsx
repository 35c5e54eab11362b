/*
 * Lets the user pick the active reasoner and switch its synchronisation on or off. It holds no
 * state: the current values come in as props, each change goes straight out through a callback,
 * and the new value shows once the parent renders again. There is therefore nothing to save or
 * undo on closing.
 */
import { Brain } from "lucide-react"
import { reasonerChoices } from "../editing/reasoning/reasoners.ts"
import { CheckBox } from "../ui/CheckBox.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Field } from "../ui/Field.tsx"
import { Select } from "../ui/Select.tsx"

interface ReasonerSettingsDialogProps {
  readonly isOpen: boolean
  /**
   * Has to be one of reasonerChoices to show as selected, since the options carry no value of
   * their own and are matched by their text.
   */
  readonly selectedReasoner: string
  /** The reasoner runs again after edits. */
  readonly isSynced: boolean
  readonly onSelectReasoner: (name: string) => void
  /**
   * Gets no new value; the owner of isSynced has to flip it.
   */
  readonly onToggleSync: () => void
  readonly onClose: () => void
}

/** Everything takes effect at once. */
export function ReasonerSettingsDialog({
  isOpen,
  selectedReasoner,
  isSynced,
  onSelectReasoner,
  onToggleSync,
  onClose,
}: ReasonerSettingsDialogProps) {
  if (!isOpen) return null
  return (
    <DialogFrame
      title="Reasoner settings"
      icon={<Brain size={17} className="text-accent" />}
      width="small"
      closesOnBackdrop={false}
      onClose={onClose}
    >
      <Field label="Active reasoner">
        {field => (
          <Select
            {...field}
            value={selectedReasoner}
            onChange={({ target }) => onSelectReasoner(target.value)}
          >
            {reasonerChoices.map(name => (
              <option key={name}>{name}</option>
            ))}
          </Select>
        )}
      </Field>
      <CheckBox label="Synchronize reasoner after edits" checked={isSynced} onChange={onToggleSync} />
      <p className="pb-2 text-sm text-faint">
        Keep the reasoner in sync with edits, or run manually when needed.
      </p>
    </DialogFrame>
  )
}
