/*
 * Connects five forms to the store actions that change data of the ontology as a whole. The form
 * for the IRIs starts from the store's metadata; the others take an optional edited value, which
 * fills the form and tells the action which entry is being replaced. Annotations and axioms choose
 * between an add and an update action, while prefixes and imports have a single save action that
 * gets the old key, or undefined for something new.
 */
import type { HeaderAnnotation, PrefixMapping } from "../../../protocol/routes/header.ts"
import { AnnotationEditorDialog } from "../../dialogs/AnnotationEditorDialog.tsx"
import { ImportDialog } from "../../dialogs/ImportDialog.tsx"
import { OntologyIrisDialog } from "../../dialogs/OntologyIrisDialog.tsx"
import { PrefixDialog } from "../../dialogs/PrefixDialog.tsx"
import { literalTags } from "../../editing/headerLists.ts"
import { GeneralClassAxiomDialog } from "../../pickers/GeneralClassAxiomDialog.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { shortDatatypeName } from "../model/edits/annotations.ts"
import { ontologyNamespace } from "../model/trees/heldEntities.ts"
import type { GeneralClassAxiom } from "../model/types.ts"
import { useAnnotationSources } from "./AnnotationDialogs.tsx"
import type { ScreenDialog } from "./ScreenDialog.ts"

/** What the tab "Active Ontology" asks. Each dialog edits what its request names, or else adds something. */

export const ontologyIris: ScreenDialog = {
  Dialog({ onClose }) {
    const store = useEditorScreenStore()
    const { metadata, onSave } = useEditorScreen(model => ({
      metadata: model.metadata,
      onSave: model.saveOntologyIris,
    }))
    // Missing metadata leaves both fields empty. beginningIn reads the store when it is called, so
    // it works with the state of that moment and not with that of the last render.
    return (
      <OntologyIrisDialog
        isOpen
        initialOntologyIri={metadata?.ontologyIRI ?? ""}
        initialVersionIri={metadata?.versionIRI ?? ""}
        beginningIn={iri => ontologyNamespace(store.getState(), iri)}
        onSave={onSave}
        onClose={onClose}
      />
    )
  },
}

export const ontologyAnnotation: ScreenDialog<{ readonly edited?: HeaderAnnotation }> = {
  Dialog({ request: { edited }, onClose }) {
    const { add, update } = useEditorScreen(model => ({
      add: model.handleAddOntologyAnnotation,
      update: model.handleUpdateOntologyAnnotation,
    }))
    // A header annotation has one datatype field, from which both the language and the datatype
    // are derived here.
    const { language, datatype } = literalTags(edited?.datatype)
    // For a new annotation, initialDatatype stays undefined instead of taking a short name for a
    // datatype that nobody chose. Within onAdd, the parameters datatype and language shadow the
    // constants above, so what is saved is the dialog's answer and not the initial values.
    return (
      <AnnotationEditorDialog
        {...useAnnotationSources()}
        editMode={edited !== undefined}
        initialProperty={edited?.propertyIri}
        initialValue={edited?.value}
        initialLang={language}
        initialDatatype={edited && shortDatatypeName(datatype)}
        onAdd={(property, value, datatype, language) =>
          edited
            ? update(edited, property, value, datatype, language)
            : add(property, value, datatype, language)
        }
        onClose={onClose}
      />
    )
  },
}

export const ontologyPrefix: ScreenDialog<{ readonly edited?: PrefixMapping }> = {
  Dialog({ request: { edited }, onClose }) {
    const save = useEditorScreen(model => model.saveOntologyPrefix)
    // The old prefix goes along as the third argument, so that a renamed one can be matched to its
    // entry: changing "ex" to "exa" calls save("exa", namespace, "ex"). A new prefix passes
    // undefined there.
    return (
      <PrefixDialog
        edited={edited}
        onSave={(prefix, namespace) => save(prefix, namespace, edited?.prefix)}
        onClose={onClose}
      />
    )
  },
}

export const ontologyImport: ScreenDialog<{ readonly editedIri?: string }> = {
  Dialog({ request: { editedIri }, onClose }) {
    const save = useEditorScreen(model => model.saveOntologyImport)
    // The IRI from the request goes second and is undefined when an import is added, even if the
    // user types a reference that differs from it.
    return (
      <ImportDialog
        editedIri={editedIri}
        onSave={reference => save(reference, editedIri)}
        onClose={onClose}
      />
    )
  },
}

export const generalClassAxiom: ScreenDialog<{ readonly edited?: GeneralClassAxiom }> = {
  Dialog({ request: { edited }, onClose }) {
    const { copy, add, update } = useEditorScreen(model => ({
      copy: model.copy,
      add: model.addGeneralClassAxiom,
      update: model.updateGeneralClassAxiom,
    }))
    // The dialog's arguments are forwarded in their order, whatever their number. An update puts
    // the edited axiom in front of them, so that the action knows which one to replace.
    return (
      <GeneralClassAxiomDialog
        isOpen
        copy={copy}
        editMode={edited !== undefined}
        initialSubClass={edited?.subExpression}
        initialSuperClass={edited?.superClassIri}
        onSave={(...sides) => (edited ? update(edited, ...sides) : add(...sides))}
        onClose={onClose}
      />
    )
  },
}
