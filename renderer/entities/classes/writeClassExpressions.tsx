/*
 * Opens the dialogs for axioms that are written as expressions: relations of the class, conditions
 * of its ancestors and general axioms. The write functions choose the start values and return a
 * function that draws the dialog once the picker sources are there. Relations and ancestor
 * conditions share drawExpressionDialog, whose closure remembers the axiom being replaced between
 * one confirmed expression and the next. Saving runs through the subject's edit.
 */
import type { ClassAxiomKind } from "../../../protocol/routes/edits.ts"
import { apiClient } from "../../core/apiClient.ts"
import { isEntityId } from "../../core/iriNames.ts"
import type { AxiomOperand, RestrictionOperand } from "../../editing/combinedEdits.ts"
import { stateGeneralAxiom } from "../../editing/generalAxioms.ts"
import { mutationService } from "../../editing/mutationService.ts"
import type { AxiomEntry, ClassItem, RestrictionData } from "../../ontology/classItem.ts"
import { flattenTree } from "../../ontology/entityTree.ts"
import { ClassExpressionDialog, type ClassExpressionTab } from "../../pickers/ClassExpressionDialog.tsx"
import { GeneralClassAxiomDialog } from "../../pickers/GeneralClassAxiomDialog.tsx"
import { sharedLabels } from "../../ui/sharedLabels.ts"
import type { DrawDialog, WriteAxiom, WrittenClass } from "./WriteAxiom.ts"

/** Class, restriction or any expression, in relation to the class. */
export function writeRelation(axiomType: ClassAxiomKind, title: string): WriteAxiom {
  // Without an edited row the dialog has nothing to replace, and what is confirmed is added.
  return (subject, edited) => {
    if (!edited) return drawExpressionDialog(subject, axiomType, { title: `Add ${title}` })
    const { axiom, restriction } = edited
    // There is no picker for literals.
    const tab = restriction?.restrictionType === "value" ? "classExpression" : edited.kind
    return drawExpressionDialog(subject, axiomType, {
      title: `Edit ${title}`,
      replaced: axiom,
      text: axiom.definition,
      tab,
      restriction,
    })
  }
}

/** An inherited condition is changed where it is stated; a class among them is only shown. */
export const writeAncestorCondition: WriteAxiom = (subject, edited) => {
  if (!edited) return null
  const { id, manchester, definition, ancestorIri, ancestorLabel } = edited.axiom
  if (isEntityId(id)) {
    // Following the link is all that happens for a named class; null means that there is no dialog
    // to draw.
    subject.onNavigate(id, "class")
    return null
  }
  // The class is exchanged for the ancestor, so that the save reaches the axiom there and not the
  // class on display.
  return drawExpressionDialog({ ...subject, classIri: ancestorIri ?? subject.classIri }, "SubClassOf", {
    title: `Edit Anonymous Ancestor Expression${ancestorLabel ? `: ${ancestorLabel}` : ""}`,
    replaced: edited.axiom,
    text: manchester ?? definition,
    tab: "classExpression",
  })
}

interface StartValues {
  readonly title: string
  readonly replaced?: AxiomEntry
  readonly text?: string | undefined
  readonly tab?: ClassExpressionTab
  readonly restriction?: RestrictionData | null
}

function drawExpressionDialog(
  { copy, classIri, edit }: WrittenClass,
  axiomType: ClassAxiomKind,
  { title, text, tab, restriction, ...start }: StartValues,
): DrawDialog {
  /** Of several expressions the first one takes its place. */
  let replaced = start.replaced
  // Restrictions are compared by their parts, other expressions by their text. Comparing JSON
  // works because restrictionOperand builds both sides with the same order of keys: min 2 against
  // min 3 differs, an equal copy does not.
  const isUnchanged = async (expression: string, changed: RestrictionData | undefined) => {
    if (changed) {
      const before = restriction && restrictionOperand(restriction)
      return JSON.stringify(restrictionOperand(changed)) === JSON.stringify(before)
    }
    // The id of the replaced axiom or its trimmed text is known to be the same, which saves a
    // request.
    if ([replaced?.id, text?.trim()].includes(expression)) return true
    // The server writes in one way what says the same.
    const answer = await apiClient.request("POST /api/ontology/{pid}/expression/parse", {
      copy,
      body: { expression },
    })
    // What the server cannot parse counts as changed and goes on to be saved.
    return answer.success && answer.manchester === text
  }
  const save = (other: AxiomOperand) =>
    edit(async () => {
      if (replaced) {
        // The old axiom is named by its parts when a restriction takes the place of a restriction.
        // If either side is a plain expression, its id is used.
        const before =
          restriction && typeof other !== "string" ? restrictionOperand(restriction) : replaced.id
        await mutationService.replaceAxiom(copy, classIri, axiomType, before, other)
        // Cleared after the save has succeeded: a failed one can be tried again as a replacement,
        // and later expressions are added.
        replaced = undefined
      } else await mutationService.addClassAxiom(copy, classIri, axiomType, other)
    })

  // When a row is edited, its own tab and the free expression are allowed; when one is added, the
  // tabs are not limited. A row of the hierarchy tab starts with its class selected.
  return (sources, onClose) => (
    <ClassExpressionDialog
      isOpen
      {...sources.classes}
      properties={sources.properties}
      individuals={sources.individuals}
      datatypes={sources.datatypes}
      title={title}
      axiomType={axiomType}
      initialValue={text}
      initialTab={tab}
      initialClassIri={tab === "hierarchy" ? replaced?.id : undefined}
      initialRestrictionData={restriction}
      allowedTabs={tab && [tab, "classExpression"]}
      onConfirm={async (expression, restriction) => {
        // An unchanged expression uses up the replacement as well. If "not Pizza" is edited and
        // "not Pizza" and "not Soup" are confirmed, the first stays as it is and the second is
        // added.
        if (replaced && (await isUnchanged(expression, restriction))) replaced = undefined
        else await save(restriction ? restrictionOperand(restriction) : expression)
      }}
      onClose={onClose}
    />
  )
}

function restrictionOperand(restriction: RestrictionData): RestrictionOperand {
  const { isDataProperty: isData, propertyIri: property, fillerIri: filler } = restriction
  const { restrictionType, cardinality } = restriction
  // A cardinality of 0 is kept; undefined is the one value that leaves the key out.
  return { isData, property, restrictionType, filler, ...(cardinality !== undefined && { cardinality }) }
}

/** The label, unless another class has it too. */
function nameOf({ classIri, label }: WrittenClass, classes: readonly ClassItem[]): string {
  // If two classes are labelled Sauce, the result is the IRI in angle brackets, since the label
  // would not tell which one is meant.
  return sharedLabels(flattenTree(classes)).has(label) ? `<${classIri}>` : label
}

/** An axiom between two expressions, of which one names the class. */
export const writeGeneralAxiom: WriteAxiom = (subject, edited) => {
  const { copy, edit } = subject
  const text = edited?.axiom.definition ?? ""
  // Splits at the first SubClassOf with white space around it, in capitals or not and across line
  // breaks: "Pizza SubClassOf eats some Soup" gives "Pizza" and "eats some Soup". A text without
  // it becomes the left side as a whole, and the right side stays empty.
  const [, subClass = text, superClass = ""] = /^(.*?)\sSubClassOf\s(.*)$/is.exec(text) ?? []
  const handleGcaConfirm = (subClass: string, superClass: string) =>
    edit(() => stateGeneralAxiom(copy, subClass, superClass, edited?.axiom.id))
  // A new axiom starts with the class on the right and an empty left side.
  return (sources, onClose) => (
    <GeneralClassAxiomDialog
      isOpen
      copy={copy}
      editMode={edited !== undefined}
      initialSubClass={edited ? subClass : ""}
      initialSuperClass={edited ? superClass : nameOf(subject, sources.classes.classHierarchy)}
      onSave={handleGcaConfirm}
      onClose={onClose}
    />
  )
}
