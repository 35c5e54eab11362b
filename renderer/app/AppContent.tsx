/*
 * Joins the application's state, the session and the address, and derives from them one screen and
 * perhaps a cover over it. Events from the screens run through choice and actions into the store,
 * the session or the router, and the changed state leads to the next render.
 */
import { useEffect, useMemo, useState } from "react"
import { useStore } from "zustand"
import { useSession } from "../core/AuthContext.tsx"
import { createAppState } from "../core/appState.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { readStoredDeploymentType } from "../core/session/sessionCleanup.ts"
import { AppScreen } from "./AppScreen.tsx"
import { createAppActions } from "./appActions.ts"
import { handleRouteChange } from "./applyRoute.ts"
import { type AppFacts, chooseScreen, computeRoute } from "./placeInApp.ts"
import { createProjectAndFileChoice } from "./projectAndFileChoice.ts"
import { useReopening } from "./reopening.ts"
import { useAppEffects, useForgottenPlaces, useSessionChanges } from "./useAppEffects.ts"
import { useRouter } from "./useRouter.ts"

/** The application's root view: decides which one screen the user sees, and how they get from one to the next. */
export function AppContent() {
  const session = useSession()
  const auth = useStore(session)
  // The function itself is passed, so React calls it once and the store stays the same for as long
  // as the view is mounted.
  const [store] = useState(createAppState)
  const app = useStore(store)
  const facts: AppFacts = {
    app,
    auth,
    isDesktop: isDesktopApp(),
    storedDeploymentType: readStoredDeploymentType(),
  }
  // What the user works with, also while something else covers it.
  const work: AppFacts = {
    ...facts,
    app: { ...app, downloadPageRequested: false },
    auth: { ...auth, user: auth.user ?? auth.suspendedUser, maintenanceActive: false },
  }
  // When maintenance starts in a library, screen remains "ProjectLibrary" while shown becomes
  // "MaintenancePage". AppContent then passes the second as the cover; when both agree there is
  // none.
  const screen = chooseScreen(work)
  const shown = chooseScreen(facts)
  useSessionChanges(store, session)
  // The route comes from work, not facts, so a cover for maintenance or an ended session does not
  // change the address.
  const { navigateTo, clearHistory } = useRouter(
    computeRoute(work),
    (route, fromBrowserNav) => handleRouteChange(store, route, fromBrowserNav),
    !auth.loading,
  )
  useForgottenPlaces(session, clearHistory)
  const choice = useMemo(() => createProjectAndFileChoice(store, navigateTo), [store, navigateTo])
  const actions = useMemo(
    () => createAppActions(store, session, { navigateTo }),
    [store, session, navigateTo],
  )
  useAppEffects(store, session, choice, actions)
  useReopening(store, session, navigateTo)
  useEffect(() => console.log("[App] Screen:", screen), [screen])

  return (
    <AppScreen
      screen={screen}
      cover={shown === screen ? undefined : shown}
      app={app}
      auth={auth}
      choice={choice}
      actions={actions}
    />
  )
}
