import { useCallback, useEffect, useEffectEvent, useRef } from "react"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import type { AnnotationMap } from "./annotationMap.ts"
import { type ClassDetails, type ClassItem, isTrueFlag, OWL_NOTHING, OWL_THING } from "./classItem.ts"
import {
  type ClassSubject,
  readClassAnnotations,
  readClassDetails,
  readClassInstances,
} from "./classRequests.ts"
import type { UpdateEntity } from "./entityItem.ts"
import { useReading } from "./useReading.ts"

/** Quick moves through the tree ask little about the classes that they pass. */
export const selectionPause = 200

interface ClassDetailsInputs {
  readonly subject: ClassSubject
  readonly item: ClassItem
  /** The description is read once somebody looks at it. */
  readonly isDescriptionShown: boolean
  readonly onUpdate: UpdateEntity
}

/**
 * Reads one class for as long as the component that asks stands. Give that component the subject as its key, so
 * that nothing of another class, project or view is ever shown.
 */
export function useClassDetails({ subject, item, isDescriptionShown, onUpdate }: ClassDetailsInputs) {
  const latest = useRef({ item, onUpdate })
  latest.current = { item, onUpdate }
  const readLast = useRef<AnnotationMap | undefined>(undefined)

  /** Reads and hands on; false when the annotations were edited meanwhile, so that these must be read again. */
  const readAndHandOn = async (read: Promise<ClassDetails>) => {
    const before = latest.current.item.annotations
    const details = await read
    const { item, onUpdate } = latest.current
    const isEdited = item.annotations !== before && item.annotations !== readLast.current
    if (!isEdited && details.annotations) readLast.current = details.annotations
    onUpdate({ id: item.id, ...changesOf(item, details, !isEdited) }, false, undefined, "Classes")
    return { details, isEdited }
  }

  const annotations = useReading(
    async signal => {
      while ((await readAndHandOn(readClassAnnotations(subject, signal))).isEdited);
    },
    { timeLimit: 30_000 },
  )
  const timeLimit = isDesktopApp() ? 45_000 : 90_000
  const description = useReading(
    async signal => {
      const { details, isEdited } = await readAndHandOn(readClassDetails(subject, signal))
      if (isEdited) void annotations.load()
      return details
    },
    { timeLimit, context: "Could not load class axioms" },
  )
  const instances = useReading(signal => readClassInstances(subject, signal), { timeLimit })

  const { load: loadAnnotations } = annotations
  const { load: loadAxioms } = description
  const { load: loadInstances } = instances
  const loadDescription = useCallback(async () => {
    await Promise.all([loadAxioms(), loadInstances()])
  }, [loadAxioms, loadInstances])

  useEffect(() => {
    const timer = setTimeout(loadAnnotations, selectionPause)
    return () => clearTimeout(timer)
  }, [loadAnnotations])
  const startDescription = useEffectEvent(() => {
    if (!description.answer && !description.isLoading && !description.failure) void loadDescription()
  })
  useEffect(() => {
    if (isDescriptionShown) startDescription()
  }, [isDescriptionShown])

  return { annotations, description, instances, loadDescription }
}

const axiomLists = [
  "subClassOfAxioms",
  "equivalentClassesAxioms",
  "disjointClassesAxioms",
  "disjointUnionAxioms",
  "hasKeyAxioms",
  "inferredSubClassOfAxioms",
  "inferredEquivalentClassesAxioms",
] as const

/** What the answer tells of the class's record; what it lacks stays. */
function changesOf(item: ClassItem, read: ClassDetails, withAnnotations: boolean): Partial<ClassItem> {
  const isRoot = item.id === OWL_THING || item.id === OWL_NOTHING
  return {
    ...Object.fromEntries(axiomLists.flatMap(list => (read[list] ? [[list, read[list]]] : []))),
    ...(read.isUnsatisfiable !== undefined && { isUnsatisfiable: isTrueFlag(read.isUnsatisfiable) }),
    ...(withAnnotations && {
      ...(read.annotations && { annotations: read.annotations }),
      ...(read.annotationLiterals && { annotationLiterals: read.annotationLiterals }),
      // The roots of the trees keep the names that the page gives them.
      ...(read.label && !isRoot && { label: read.label }),
    }),
  }
}
