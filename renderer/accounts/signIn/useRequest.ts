import { useCallback, useState } from "react"
import { readText } from "../../core/readField.ts"

/** A request of a form: whether it runs, and what came of it in words for the user. */
export function useRequest(fallback: string) {
  const [isRunning, setIsRunning] = useState(false)
  const [success, setSuccess] = useState("")
  const [error, setError] = useState("")

  const show = useCallback((texts: { readonly success?: string; readonly error?: string } = {}) => {
    setSuccess(texts.success ?? "")
    setError(texts.error ?? "")
  }, [])

  /** Gives what to tell the user, if anything. */
  const run = useCallback(
    async (request: () => Promise<string | undefined>) => {
      show()
      setIsRunning(true)
      try {
        show({ success: (await request()) ?? "" })
      } catch (failure) {
        show({ error: readText(failure, "message") ?? fallback })
      } finally {
        setIsRunning(false)
      }
    },
    [show, fallback],
  )

  return { isRunning, success, error, show, run }
}
