import { useCallback, useEffect, useEffectEvent, useRef, useState } from "react"
import { ApiError } from "../core/apiClient.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import type { AnnotationMap } from "./annotationMap.ts"
import {
  type ClassDetails,
  type ClassInstanceEntry,
  type ClassItem,
  isTrueFlag,
  OWL_NOTHING,
  OWL_THING,
} from "./classItem.ts"
import {
  type ClassSubject,
  readClassAnnotations,
  readClassDetails,
  readClassInstances,
  untilEditShows,
} from "./classRequests.ts"
import { describeRequestError } from "./describeRequestError.ts"
import type { UpdateEntity } from "./entityItem.ts"

/** Quick moves through the tree ask nothing about the classes that they pass. */
const selectionPause = 200
const annotationsLimit = 30_000

const timeLimitError = new ApiError("", 408)

export type LoadFailure = { readonly isTimeLimit: true } | { readonly reason: string }

interface ClassDetailsInputs {
  readonly subject: ClassSubject
  readonly item: ClassItem
  /** The description is read once somebody looks at it. */
  readonly isDescriptionShown: boolean
  readonly onUpdate: UpdateEntity
}

/**
 * Reads one class for as long as the component that asks stands. Give that component the subject as its key: what
 * arrives for another class, project or view then finds nobody any more.
 */
export function useClassDetails({ subject, item, isDescriptionShown, onUpdate }: ClassDetailsInputs) {
  const [details, setDetails] = useState<ClassDetails | null>(null)
  /** Null while they are not known. */
  const [instances, setInstances] = useState<readonly ClassInstanceEntry[] | null>(null)
  const [instancesFailure, setInstancesFailure] = useState<string | null>(null)
  const [isLoading, setLoading] = useState(false)
  const [failure, setFailure] = useState<LoadFailure | null>(null)
  const [isLoadingAnnotations, setLoadingAnnotations] = useState(true)
  const [annotationsFailure, setAnnotationsFailure] = useState<string | null>(null)
  const latest = useRef({ subject, item, onUpdate, isLoaded: false })
  latest.current = { subject, item, onUpdate, isLoaded: details !== null }

  const ownAnnotations = useRef<AnnotationMap | undefined>(undefined)
  const annotationsLoad = useRef<AbortController | null>(null)
  const descriptionLoad = useRef<{ readonly abort: AbortController; ended: Promise<void> } | null>(null)

  /** Hands on what was read, unless the annotations were edited since the question; then they must be read again. */
  const handOn = useCallback((read: ClassDetails, annotationsBefore: AnnotationMap | undefined): boolean => {
    const { item, onUpdate } = latest.current
    const isEdited = item.annotations !== annotationsBefore && item.annotations !== ownAnnotations.current
    if (!isEdited && read.annotations) ownAnnotations.current = read.annotations
    onUpdate({ id: item.id, ...changesOf(item, read, !isEdited) }, false, undefined, "Classes")
    return !isEdited
  }, [])

  const loadAnnotations = useCallback(async () => {
    annotationsLoad.current?.abort()
    const own = new AbortController()
    annotationsLoad.current = own
    const guard = setTimeout(() => setLoadingAnnotations(false), annotationsLimit)
    setAnnotationsFailure(null)
    try {
      for (let isCurrent = false; !isCurrent; ) {
        const before = latest.current.item.annotations
        const read = await readClassAnnotations(latest.current.subject, own.signal)
        isCurrent = handOn(read, before)
      }
    } catch (error) {
      if (own.signal.aborted) return
      console.warn("[ClassEditor] Failed to load annotations:", error)
      setAnnotationsFailure(describeRequestError(error))
    } finally {
      clearTimeout(guard)
      if (!own.signal.aborted) setLoadingAnnotations(false)
    }
  }, [handOn])

  /** Reads axioms and instances; ends when they, or those of a newer call, are there. Never throws. */
  const loadDescription = useCallback(
    async (isAfterEdit = false): Promise<void> => {
      const abort = new AbortController()
      const { signal } = abort
      descriptionLoad.current?.abort.abort()
      const own = { abort, ended: read() }
      descriptionLoad.current = own
      await own.ended
      if (descriptionLoad.current !== own) await descriptionLoad.current?.ended

      async function read() {
        let isTimeLimit = false
        const limit = setTimeout(
          () => {
            isTimeLimit = true
            abort.abort()
          },
          isDesktopApp() ? 45_000 : 90_000,
        )
        setLoading(true)
        setFailure(null)
        setInstancesFailure(null)
        const { subject, item } = latest.current
        try {
          if (isAfterEdit) await untilEditShows(subject.projectId, signal)
          const instancesRead = readClassInstances(subject, signal).then(setInstances, error => {
            if (signal.aborted && !isTimeLimit) return
            console.error("Failed to load class instances:", error)
            setInstancesFailure(describeRequestError(isTimeLimit ? timeLimitError : error))
          })
          const read = await readClassDetails(subject, signal)
          setDetails(read)
          if (!handOn(read, item.annotations)) void loadAnnotations()
          await instancesRead
        } catch (error) {
          if (signal.aborted && !isTimeLimit) return
          const reason = describeRequestError(
            isTimeLimit ? timeLimitError : error,
            "Could not load class axioms",
          )
          // Axioms that are shown already stay, so the reason needs a place of its own.
          if (latest.current.isLoaded) notificationService.error("Description not ready", reason)
          else setFailure(isTimeLimit ? { isTimeLimit } : { reason })
        } finally {
          clearTimeout(limit)
          if (!signal.aborted || isTimeLimit) setLoading(false)
        }
      }
    },
    [handOn, loadAnnotations],
  )

  useEffect(() => {
    const timer = setTimeout(loadAnnotations, selectionPause)
    return () => {
      clearTimeout(timer)
      annotationsLoad.current?.abort()
      descriptionLoad.current?.abort.abort()
      descriptionLoad.current = null
    }
  }, [loadAnnotations])

  const startDescription = useEffectEvent(() => {
    if (!details && !failure && !descriptionLoad.current) void loadDescription()
  })
  useEffect(() => {
    if (isDescriptionShown) startDescription()
  }, [isDescriptionShown])

  return {
    details,
    instances,
    instancesFailure,
    isLoading,
    failure,
    isLoadingAnnotations,
    annotationsFailure,
    loadAnnotations,
    loadDescription,
  }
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
