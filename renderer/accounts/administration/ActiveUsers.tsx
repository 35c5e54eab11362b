/*
 * Asks the server who is connected and shows the answer as a status box with a list of users below
 * it. The request runs once when the component appears and again at each press of the refresh
 * button; nothing polls in between. The last good answer stays in state, so a failed request
 * leaves the view as it was.
 */
import { CircleCheck, RefreshCw, TriangleAlert } from "lucide-react"
import { useCallback, useEffect, useState } from "react"
import type { ActiveConnections } from "../../../protocol/routes/administration.ts"
import { apiClient } from "../../core/apiClient.ts"
import { countOf } from "../../core/countOf.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { Spinner } from "../../ui/Spinner.tsx"

/** Who is connected, so that an administrator can choose the moment for a restart. */
export function ActiveUsers() {
  // Null until the first request succeeds. If that one fails, only the heading and the refresh
  // button are seen.
  const [connections, setConnections] = useState<ActiveConnections | null>(null)
  const [refreshing, setRefreshing] = useState(false)

  // The empty dependency list keeps this function the same through all drawings. The effect below
  // depends on it and would otherwise ask the server again after each one.
  const refresh = useCallback(async () => {
    setRefreshing(true)
    try {
      setConnections(await apiClient.request("GET /api/ontology/admin/active-connections"))
    } catch {
      // The earlier view stays; the button asks again.
    } finally {
      // Runs after success and failure alike; without it a failed request would leave the button
      // disabled for good.
      setRefreshing(false)
    }
  }, [])

  // `void` drops the promise, since React takes whatever an effect returns for its cleanup
  // function.
  useEffect(() => void refresh(), [refresh])

  // The key joins the index to the user id, so two entries of the same user do not clash. The age
  // is worked out while drawing and does not tick on its own: 90,000 ms since the last activity
  // give 1.5, shown as 2m, and 20 seconds give 0m.
  return (
    <section className="flex flex-col gap-3">
      <header className="flex items-start justify-between gap-3">
        <div>
          <h2 className="text-lg font-semibold">Active Users</h2>
          <p className="text-muted">
            Live WebSocket connections — use this to decide if it's safe to restart or migrate.
          </p>
        </div>
        <IconButton
          label="Refresh"
          disabled={refreshing}
          icon={refreshing ? <Spinner size={15} /> : <RefreshCw size={15} />}
          onClick={() => void refresh()}
        />
      </header>
      {connections && <ConnectionStatus {...connections} />}
      {connections && connections.users.length > 0 && (
        <ul className="rounded border border-line">
          {connections.users.map(({ userId, username, projectId, lastActivity }, index) => (
            <li
              key={`${userId} ${index}`}
              className="flex items-center gap-3 border-t border-line px-3 py-2 first:border-t-0"
            >
              <span className="min-w-0 flex-1 truncate font-medium">{username}</span>
              {projectId && <span className="text-sm text-faint">project: {projectId.slice(0, 8)}…</span>}
              <span className="text-sm text-muted tabular-nums">
                {Math.round((Date.now() - lastActivity) / 60_000)}m ago
              </span>
            </li>
          ))}
        </ul>
      )}
      {!connections && refreshing && <Spinner size={20} label="Loading" className="self-center" />}
    </section>
  )
}

/**
 * The verdict is the server's `safeToMigrate`; it is not derived here from the counts, which only
 * fill in the warning's title.
 */
function ConnectionStatus({ safeToMigrate, uniqueUsers, totalConnections }: ActiveConnections) {
  const Icon = safeToMigrate ? CircleCheck : TriangleAlert
  const [title, text] = safeToMigrate
    ? ["Safe to migrate — no active sessions", "No one is in the editor right now"]
    : [
        `${countOf(uniqueUsers, "user")} currently active (${countOf(totalConnections, "connection")})`,
        "Restarting now will disconnect active editors",
      ]
  // `role="status"` lets a screen reader announce the new text after a refresh without moving the
  // focus.
  return (
    <div
      role="status"
      className={`flex items-start gap-2 rounded border px-3 py-2 ${safeToMigrate ? "border-success" : "border-warning"}`}
    >
      <Icon
        size={16}
        aria-hidden
        className={`mt-0.5 shrink-0 ${safeToMigrate ? "text-success" : "text-warning"}`}
      />
      <div>
        <div className="font-medium">{title}</div>
        <div className="text-muted">{text}</div>
      </div>
    </div>
  )
}
