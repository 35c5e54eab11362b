import { useEffect, useLayoutEffect, useState } from "react"
import {
  type AppRoute,
  isAppRoute,
  parseRouteFromUrl,
  routesDiffer,
  routeToUrl,
} from "../core/addresses/AppRoute.ts"
import { feedbackRouteFromLocation, isDownloadRoute } from "../core/addresses/feedbackRoutes.ts"
import { sessionStore } from "../core/browserStorage.ts"
import { newOperationId } from "../core/hostEnvironment.ts"
import { readText } from "../core/readField.ts"

type RouteListener = (route: AppRoute, fromBrowserNav: boolean) => void

export interface RouterActions {
  /** For buttons that may come, as `goForward`: so far people use those of the browser. */
  goBack(): void
  goForward(): void
  navigateTo(route: Partial<AppRoute> & { readonly replace?: boolean }): void
  clearHistory(): void
  readonly currentRoute: AppRoute
}

const historyKey = "kelvarin_route_history"
/** Marks the entries of one user: the browser keeps them after a sign-out, and nobody else shall be led there. */
const visitKey = "kelvarin_visit"
const maxRoutes = 50
/** How long a back or forward step may take to reach the screen; until then nothing is pushed. */
const stepDuration = 100

/**
 * Keeps the browser's address and history in step with the application: shows the current route in the
 * address, and hands back the routes that the user reaches by an address, a reload or a step back.
 * Until the application is ready it has no place of its own, and the address keeps the one it was opened with.
 */
export function useRouter(
  currentRoute: AppRoute,
  onRouteChange: RouteListener,
  isReady = true,
): RouterActions {
  const [router] = useState(() => new Router(currentRoute, onRouteChange))
  router.currentRoute = currentRoute
  router.onRouteChange = onRouteChange
  // Before anything is painted, so that a reload does not show another place first.
  useLayoutEffect(() => {
    if (isReady) router.follow()
  })
  useEffect(() => {
    window.addEventListener("popstate", router.onPopState)
    return () => window.removeEventListener("popstate", router.onPopState)
  }, [router])
  return router
}

class Router implements RouterActions {
  currentRoute: AppRoute
  onRouteChange: RouteListener
  #routes: readonly AppRoute[] = []
  #hasStarted = false
  #isStepping = false
  #visit = sessionStore.get(visitKey) ?? undefined

  constructor(currentRoute: AppRoute, onRouteChange: RouteListener) {
    this.currentRoute = currentRoute
    this.onRouteChange = onRouteChange
  }

  readonly goBack = () => {
    if (this.#routes.length > 1) window.history.back()
    else this.onRouteChange({ view: "workspace" }, false)
  }

  readonly goForward = () => window.history.forward()

  readonly navigateTo: RouterActions["navigateTo"] = ({ replace = false, ...fields }) => {
    const route = { ...this.currentRoute, ...fields }
    this.onRouteChange(route, false)
    if (replace) this.#replaceEntry(route)
  }

  readonly clearHistory = () => {
    this.#routes = []
    sessionStore.remove(historyKey)
    this.#visit = newOperationId()
    sessionStore.set(visitKey, this.#visit)
  }

  /** Runs after every rendering and does nothing while the address is right. */
  follow(): void {
    if (!this.#hasStarted) {
      this.#hasStarted = true
      // The application will follow; until then its route is not the one to show.
      if (this.#start()) return
    }
    if (this.#isStepping || isAddressOfOtherPage()) return
    this.#mirror()
  }

  /** Takes up the address and the history that the page was opened with; true when it handed a route on. */
  #start(): boolean {
    const current = this.currentRoute
    this.#routes = storedRoutes()
    const entry: unknown = window.history.state
    const fromAddress = parseRouteFromUrl()
    if (fromAddress?.resetToken) {
      this.#openResetLink(fromAddress, false)
      return true
    }
    // After a reload the browser still has its entries.
    if (this.#isOwn(entry)) return this.#handOn(entry)

    if (fromAddress) {
      const opened = { ...current, ...fromAddress }
      const last = this.#routes.at(-1)
      if (!last || routesDiffer(opened, last)) this.#append(opened)
    }
    const last = this.#routes.at(-1) ?? current
    if (isAddressOfOtherPage()) return this.#handOn(last)
    const [first = current, ...further] = this.#routes
    window.history.replaceState(this.#marked(first), "", routeToUrl(first))
    for (const route of further) window.history.pushState(this.#marked(route), "", routeToUrl(route))
    this.#routes = [first, ...further]
    this.#store()
    return this.#handOn(last)
  }

  #handOn(route: AppRoute): boolean {
    if (!routesDiffer(route, this.currentRoute)) return false
    this.onRouteChange(route, false)
    return true
  }

  readonly onPopState = (event: PopStateEvent) => {
    const entry: unknown = event.state
    if (this.currentRoute.view === "workspace") {
      // The choice of a workspace cannot be left by stepping back.
      window.history.pushState(this.#marked(this.currentRoute), "", routeToUrl(this.currentRoute))
      return
    }
    if (this.#isOwn(entry)) this.#step(entry)
    else if (isAppRoute(entry)) this.#replaceEntry(this.currentRoute)
    else if (!isAddressOfOtherPage()) {
      const route = parseRouteFromUrl()
      if (route?.resetToken) this.#openResetLink(route, true)
      else if (route) this.#step(route)
      else this.#replaceEntry(this.currentRoute)
    }
  }

  #step(route: AppRoute): void {
    if (route.view === "workspace") {
      this.onRouteChange({ view: "workspace" }, true)
      return
    }
    this.#isStepping = true
    this.onRouteChange(route, true)
    setTimeout(() => {
      this.#isStepping = false
    }, stepDuration)
  }

  /** Hands the token on once; neither the address nor any history may keep it. */
  #openResetLink(route: AppRoute, fromBrowserNav: boolean): void {
    const { resetToken, ...login } = route
    window.history.replaceState(login, "", routeToUrl(login))
    this.#append(login)
    this.onRouteChange(route, fromBrowserNav)
  }

  #mirror(): void {
    const route = this.currentRoute
    const entry: unknown = window.history.state
    if (this.#isOwn(entry) && !routesDiffer(entry, route)) return
    const url = routeToUrl(route)
    if (route.view === "workspace") {
      this.#routes = []
      this.#replaceEntry(route)
    } else if (url === window.location.href) {
      // The same place, of which more is known by now: a second entry would hold up the Back button.
      this.#replaceEntry(route)
    } else {
      window.history.pushState(this.#marked(route), "", url)
      this.#append(route)
    }
  }

  #replaceEntry(route: AppRoute): void {
    window.history.replaceState(this.#marked(route), "", routeToUrl(route))
    this.#routes = [...this.#routes.slice(0, -1), route]
    this.#store()
  }

  #marked(route: AppRoute): object {
    return this.#visit === undefined ? route : { ...route, visit: this.#visit }
  }

  #isOwn(entry: unknown): entry is AppRoute {
    return isAppRoute(entry) && readText(entry, "visit") === this.#visit
  }

  #append(route: AppRoute): void {
    this.#routes = [...this.#routes, route].slice(-maxRoutes)
    this.#store()
  }

  #store(): void {
    sessionStore.set(historyKey, JSON.stringify(this.#routes))
  }
}

function storedRoutes(): readonly AppRoute[] {
  const stored = sessionStore.getJson(historyKey)
  return Array.isArray(stored) ? stored.filter(isAppRoute) : []
}

/** Feedback and download pages lie above the application and have addresses of their own. */
function isAddressOfOtherPage(): boolean {
  return feedbackRouteFromLocation() !== null || isDownloadRoute()
}
