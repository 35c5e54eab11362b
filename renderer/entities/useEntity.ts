import { useCallback, useEffect, useRef, useState } from "react"
import { type CommittedChange, onPageEvent } from "../../protocol/pageEvents.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { isBuiltin } from "../ontology/builtinEntities.ts"
import { type ClassItem, isTrueFlag } from "../ontology/classItem.ts"
import type { EntityItem, EntityKind, EntitySubject, UpdateEntity } from "../ontology/entityItem.ts"
import { EntityReadings } from "./EntityReadings.ts"
import { type EntityContent, entityReaders, renamedTo } from "./entityReaders.ts"
import { isOutdated } from "./isOutdated.ts"
import { useReading } from "./useReading.ts"

/** Quick moves through the tree ask little about the entities that they pass. */
export const selectionPause = 200

interface EntityInputs<Kind extends EntityKind> {
  readonly subject: EntitySubject<Kind>
  /** What the tree or list knows of it. */
  readonly item: EntityItem
  /** Somebody looks at the description, or did. */
  readonly wasDescriptionShown: boolean
  readonly onUpdate: UpdateEntity
}

/**
 * Reads one entity for as long as the component that asks stands. Give that component the subject as its key, so
 * that nothing of another entity, project or view is ever shown.
 */
export function useEntity<Kind extends EntityKind>(inputs: EntityInputs<Kind>) {
  const { subject, wasDescriptionShown } = inputs
  const { read, readAnnotations, context } = entityReaders[subject.kind]
  const latest = useRef(inputs)
  latest.current = inputs
  /** What was read, the latest of every field. */
  const [content, setContent] = useState<Partial<EntityContent[Kind]>>({})
  const [readings] = useState(() => new EntityReadings())

  const latestContent = useRef(content)
  latestContent.current = content
  const isOutdatedBy = useCallback(
    (change: CommittedChange) => isOutdated(change, subject.iri, latestContent.current),
    [subject.iri],
  )

  const take = async (reading: Promise<Partial<EntityContent[Kind]>> | undefined) => {
    const { label } = latest.current.item
    try {
      const sent = await reading
      if (!sent) return
      setContent(before => ({ ...before, ...sent }))
      const { item, onUpdate } = latest.current
      // A name that was given meanwhile is newer than the answer.
      const changes = changesInTree(item, item.label === label ? sent : { ...sent, label: undefined })
      if (changes) onUpdate({ id: item.id, ...changes }, false, undefined, subject.kind)
    } catch (error) {
      const iri = renamedTo(error)
      if (iri) latest.current.onUpdate({ id: iri, iri }, false, subject.iri, subject.kind)
      throw error
    }
  }

  const annotations = useReading(signal => take(readAnnotations?.(subject, signal)), { timeLimit: 30_000 })
  const description = useReading(
    async signal => {
      await take(read(subject, signal))
      return true
    },
    { timeLimit: isDesktopApp() ? 45_000 : 90_000, context },
  )

  const { load: loadAnnotations } = annotations
  const { load: loadDescription } = description
  const comeFirst = readAnnotations !== undefined
  useEffect(() => {
    if (!comeFirst) return
    const timer = setTimeout(loadAnnotations, selectionPause)
    return () => clearTimeout(timer)
  }, [comeFirst, loadAnnotations])
  const isDescriptionWanted = wasDescriptionShown || !comeFirst
  useEffect(() => {
    if (isDescriptionWanted) void loadDescription()
    // The description has the annotations too.
    const load = isDescriptionWanted ? loadDescription : loadAnnotations
    return readings.add({ load, isOutdated: isOutdatedBy })
  }, [isDescriptionWanted, loadDescription, loadAnnotations, isOutdatedBy, readings])

  // Records hold what a reasoner has worked out, and do not wait for it.
  useEffect(
    () =>
      onPageEvent("ontology:reasoned", ({ projectId }) => {
        if (projectId === subject.copy.projectId) void readings.again()
      }),
    [subject.copy, readings],
  )

  return { content, annotations: comeFirst ? annotations : undefined, description, readings }
}

type TreeFields = Partial<Pick<ClassItem, "label" | "isUnsatisfiable" | "isDefined">>

/** What trees and lists have to show otherwise now. */
function changesInTree(
  item: TreeFields & { readonly id: string },
  sent: TreeFields & Pick<ClassItem, "equivalentClassesAxioms">,
): TreeFields | undefined {
  const { label, isUnsatisfiable = item.isUnsatisfiable, equivalentClassesAxioms } = sent
  const isDefined = equivalentClassesAxioms?.some(
    entry => isTrueFlag(entry.isRestriction) || isTrueFlag(entry.isComplex),
  )
  const changes = {
    // What comes with the language keeps the name that the page gives it.
    ...(label && label !== item.label && !isBuiltin(item.id) && { label }),
    ...((isUnsatisfiable ?? false) !== (item.isUnsatisfiable ?? false) && { isUnsatisfiable }),
    ...(equivalentClassesAxioms && isDefined !== (item.isDefined ?? false) && { isDefined }),
  }
  return Object.keys(changes).length > 0 ? changes : undefined
}
