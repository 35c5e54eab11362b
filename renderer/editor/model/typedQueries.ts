/*
 * Keeps what is typed into the SPARQL and DL query fields per user and ontology, and puts it back
 * when that ontology is opened again. For the open ontology the effect starts reading the kept
 * text and subscribes to the store without waiting for it, so that typing is kept even while the
 * read is under way.
 */
import { keepUnsavedText, readUnsavedText } from "../../core/unsavedTexts.ts"
import type { ScreenGroup } from "./screenGroup.ts"
import type { EditorScreenModel } from "./types.ts"

/** Queries as they stand in their fields: whoever comes back to an ontology finds them there. */
interface TypedQueryGroup {
  readonly ofOntology: {
    /** Null until something is typed. */
    readonly sparqlQuery: string | null
  }
}

type Queries = Pick<EditorScreenModel, "sparqlQuery" | "dlQueryText">

export const typedQueryGroup: ScreenGroup<TypedQueryGroup> = {
  ofOntology: { sparqlQuery: null },
  effects: [
    {
      reads: model => [model.currentProjectId],
      run({ currentProjectId, user, startRequest }, store) {
        if (!currentProjectId) return
        const key = `${user?.userId} queries ${currentProjectId}`
        const request = startRequest({ name: "typedQueries" })
        void readUnsavedText(key).then(kept => {
          // Only what follows writes there.
          const { sparqlQuery, dlQueryText } = (kept ?? {}) as Partial<Queries>
          // What was typed during the read wins; the kept text only fills a field that is still
          // null.
          request.set(typed => ({
            sparqlQuery: typed.sparqlQuery ?? sparqlQuery ?? null,
            dlQueryText: typed.dlQueryText ?? dlQueryText ?? null,
          }))
        })
        return store.subscribe(({ sparqlQuery, dlQueryText, ...model }, former) => {
          // Once the state belongs to another ontology, its fields must not overwrite this one's
          // entry.
          if (model.currentProjectId !== currentProjectId) return
          if (sparqlQuery === former.sparqlQuery && dlQueryText === former.dlQueryText) return
          keepUnsavedText(key, (): Queries => ({ sparqlQuery, dlQueryText }))
        })
      },
    },
  ],
}
