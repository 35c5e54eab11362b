import { subscribeCommittedChanges } from "../../../core/committedChanges.ts"
import { findNode } from "../../../ontology/entityTree.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { sourceData } from "./hierarchySources.ts"

/** Keeps in sight what the user has made, renamed or brought back: it may stand far from where they look. */
interface MadeRowGroup {
  readonly ofOntology: {
    /** The entity whose row stays in sight while it finds its place. */
    readonly madeRowId: string | null
  }
}

/** How long the tree may take to follow an edit. */
const followTime = 2000
/** An edit of more entities than this has no single place. */
const mostEntities = 50

export const madeRowGroup: ScreenGroup<MadeRowGroup> = {
  ofOntology: { madeRowId: null },
  effects: [
    {
      reads: model => [model.currentProjectId, model.entitiesTab],
      run({ currentProjectId }, store) {
        /** The labels of what was edited, as the tree had them. */
        let before: ReadonlyMap<string, string | undefined> = new Map()
        let timer: ReturnType<typeof setTimeout> | undefined
        const labelOf = (iri: string) => findNode(sourceData(store.getState()), iri)?.label
        const end = () => {
          before = new Map()
          store.setState({ madeRowId: null })
        }
        const endings = [
          subscribeCommittedChanges(({ projectId, isRemote, change, direction, opTypes }) => {
            const iris = change?.iris ?? []
            if (projectId !== currentProjectId || isRemote || iris.length > mostEntities) return
            // What was merged has a row elsewhere, which is not what the user looks at.
            if (direction === "APPLY" && opTypes.includes("deleteClass")) return
            before = new Map(iris.map(iri => [iri, labelOf(iri)]))
            clearTimeout(timer)
            timer = setTimeout(end, followTime)
          }),
          store.subscribe((model, former) => {
            if (before.size === 0 || sourceData(model) === sourceData(former)) return
            const made = [...before.keys()].find(iri => ![undefined, before.get(iri)].includes(labelOf(iri)))
            if (made && made !== model.madeRowId)
              store.setState(({ madeInSearch }) => ({
                madeRowId: made,
                madeInSearch: new Set(madeInSearch).add(made),
              }))
          }),
        ]
        return () => {
          clearTimeout(timer)
          for (const stop of endings) stop()
        }
      },
    },
  ],
}
