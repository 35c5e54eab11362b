import { useState } from "react"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { ExpressionField } from "../expressions/ExpressionField.tsx"
import { Notice } from "../ui/Notice.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { PickerFrame } from "./PickerFrame.tsx"

interface GeneralClassAxiomDialogProps {
  readonly onClose: () => void
  readonly copy: OntologyCopy
  readonly onSave: (subClass: string, superClass: string) => Promise<void>
  readonly initialSubClass?: string
  readonly initialSuperClass?: string
  readonly editMode?: boolean
}

/** Takes both sides of an axiom between class expressions. */
export const GeneralClassAxiomDialog = whileOpen(OpenDialog)

function OpenDialog({
  onClose,
  copy,
  onSave,
  initialSubClass = "",
  initialSuperClass = "",
  editMode = false,
}: GeneralClassAxiomDialogProps) {
  const [subClass, setSubClass] = useState(initialSubClass)
  const [superClass, setSuperClass] = useState(initialSuperClass)
  const isChanged = subClass !== initialSubClass || superClass !== initialSuperClass
  return (
    <PickerFrame
      title={editMode ? "Edit General Class Axiom" : "Create General Class Axiom"}
      canConfirm={subClass.trim() !== "" && superClass.trim() !== ""}
      onConfirm={() => (isChanged ? onSave(subClass.trim(), superClass.trim()) : undefined)}
      onClose={onClose}
      typedText={isChanged ? subClass + superClass : ""}
    >
      <div className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto px-4 py-2">
        <Notice>
          A General Class Axiom (GCI) allows you to define a SubClassOf relationship between two complex class
          expressions. Use Manchester Syntax for the expressions.
        </Notice>
        <ExpressionField
          copy={copy}
          label="SubClass Expression"
          placeholder="e.g., Pizza or hasTopping some MeatTopping"
          value={subClass}
          onChange={setSubClass}
        />
        <div className="text-center font-mono text-sm text-muted">SubClassOf</div>
        <ExpressionField
          copy={copy}
          label="SuperClass Expression"
          placeholder="e.g., NonVegetarianPizza"
          value={superClass}
          onChange={setSuperClass}
        />
      </div>
    </PickerFrame>
  )
}
