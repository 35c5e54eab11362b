import { useEffect, useEffectEvent, useRef } from "react"
import type { ImportState } from "../../files/fileImports.ts"

/** Stands for a file that has no id yet, since it is only being stored. */
const onItsWay = "on its way"

/** Opens the file that the user has asked for once it has been read in, unless anything else is pressed meanwhile. */
export function useAwaitedFile(
  isOnItsWay: boolean,
  imports: ReadonlyMap<string, ImportState>,
  open: (fileId: string) => void,
) {
  const awaited = useRef<string | null>(isOnItsWay ? onItsWay : null)

  useEffect(() => {
    const forget = () => {
      awaited.current = null
    }
    // Ahead of everybody else: what is pressed may ask for a file itself.
    for (const type of ["pointerdown", "keydown"]) window.addEventListener(type, forget, true)
    return () => {
      for (const type of ["pointerdown", "keydown"]) window.removeEventListener(type, forget, true)
    }
  }, [])

  const openReady = useEffectEvent(() => {
    const id = awaited.current
    if (id === null || imports.get(id)?.status !== "COMPLETED") return
    awaited.current = null
    open(id)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: looks whenever an import gets on
  useEffect(() => openReady(), [imports])

  return {
    awaitFile: (fileId = onItsWay) => {
      awaited.current = fileId
    },
    /** A file has been stored. True when it is the one that the user waits for. */
    noteStored: (fileId: string): boolean => {
      if (awaited.current !== onItsWay) return false
      awaited.current = fileId
      return true
    },
  }
}
