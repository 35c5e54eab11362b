import type { StateCreator } from "zustand/vanilla"
import type { ScreenEffect } from "./effects.ts"
import type { EditorScreenInputs, EditorScreenModel } from "./types.ts"

/** What a group adds to the model: fields by how long they live, and operations. */
export interface GroupParts {
  readonly ofOntology?: Fields
  readonly ofScreen?: Fields
  readonly operations?: object
}

type Fields = Readonly<Record<string, unknown>>

/**
 * One file's share of the editor screen's model: its start values, its operations and what the screen does by
 * itself. `createEditorScreenStore.ts` lists the groups.
 */
export type ScreenGroup<Parts extends GroupParts = object> = {
  readonly [Part in keyof Parts]: Part extends "operations"
    ? StateCreator<EditorScreenModel, [], [], Parts[Part]>
    : Part extends "ofOntology"
      ? StartValues<Parts[Part], string | null>
      : StartValues<Parts[Part], Partial<EditorScreenInputs>>
} & { readonly effects?: readonly ScreenEffect[] }

/** The values themselves, or how they follow from the id of the ontology or from the screen's inputs. */
type StartValues<Values, From> = Values | ((from: From) => Values)

export function startValues<Values extends Fields | undefined, From>(
  values: StartValues<Values, From>,
  from: From,
): Values {
  return typeof values === "function" ? values(from) : values
}

/** All fields and operations of a list of groups. */
export type ModelOf<Groups extends readonly unknown[], Found = object> = Groups extends readonly [
  ScreenGroup<infer Parts>,
  ...infer Others,
]
  ? ModelOf<Others, Found & Parts["ofOntology"] & Parts["ofScreen"] & Parts["operations"]>
  : Found
