import { useEffect, useRef, useState } from "react"
import { getBaseUrl } from "../core/apiClient.ts"
import type { StompConnection, StompConnectionCallbacks } from "./createStompConnection.ts"

/**
 * Keeps a live connection while `enabled`, a new one for each `userKey`. After it has given up, the next token brings it back.
 */
export function useStompClient(
  enabled: boolean,
  userKey: string,
  token: string,
  callbacks: StompConnectionCallbacks,
): void {
  const latest = useRef(callbacks)
  latest.current = callbacks
  const hasGivenUp = useRef(false)
  const [generation, setGeneration] = useState(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another user, or one who signs in again, gets a connection of their own
  useEffect(() => {
    if (!enabled) return
    hasGivenUp.current = false
    let connection: StompConnection | undefined
    let isOver = false
    // The desktop never needs what it is made of.
    void import("./createStompConnection.ts").then(({ createStompConnection }) => {
      if (isOver) return
      const address = new URL("/ws", getBaseUrl() || window.location.origin).href
      connection = createStompConnection(address, () => ({
        ...latest.current,
        onGiveUp(reason) {
          hasGivenUp.current = true
          latest.current.onGiveUp(reason)
        },
      }))
      connection.activate()
    })
    return () => {
      isOver = true
      connection?.stop()
    }
  }, [enabled, userKey, generation])

  useEffect(() => {
    if (!token || !hasGivenUp.current) return
    hasGivenUp.current = false
    setGeneration(count => count + 1)
  }, [token])
}
