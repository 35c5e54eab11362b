import { useCallback, useEffect, useRef, useState } from "react"
import type { ProjectRole } from "../../../protocol/roles.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { fetchProjectFiles, type ProjectFile } from "../../files/projectFiles.ts"
import type { ShowLibraryNotice } from "./useLibraryNotice.ts"

/** The project's stored files and the user's role in it. */
export function useProjectFiles(projectId: string, showLibraryNotice: ShowLibraryNotice) {
  /** Null until the first list has come. */
  const [files, setFiles] = useState<readonly ProjectFile[] | null>(null)
  const [unreadable, setUnreadable] = useState(0)
  const [role, setRole] = useState<ProjectRole>("VIEWER")
  const [isLoading, setIsLoading] = useState(true)
  const [loadError, setLoadError] = useState<string | null>(null)
  const shown = useRef(files)
  const asked = useRef(0)

  const loadProjectFiles = useCallback(async (): Promise<readonly ProjectFile[]> => {
    asked.current += 1
    const turn = asked.current
    setIsLoading(true)
    try {
      const list = await fetchProjectFiles(projectId)
      if (turn !== asked.current) return list.files
      shown.current = list.files
      setFiles(list.files)
      setUnreadable(list.unreadable)
      setLoadError(null)
      if (list.role) setRole(list.role)
      return list.files
    } catch (error) {
      if (turn === asked.current) {
        setLoadError(apiErrorText(error, "Please try again."))
        // The list that is shown stays; only a notice tells that it may be old.
        if (shown.current) showLibraryNotice("Failed to load files", "error")
      }
      return shown.current ?? []
    } finally {
      if (turn === asked.current) setIsLoading(false)
    }
  }, [projectId, showLibraryNotice])

  // An answer that comes after the page has moved on belongs to nobody.
  useEffect(
    () => () => {
      asked.current += 1
    },
    [],
  )

  return { files, unreadable, role, isLoading, loadError, loadProjectFiles }
}
