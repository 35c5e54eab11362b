import { Router } from "../http/Router.ts"
import type { Services } from "../Services.ts"
import { fileRoutes } from "./files.ts"
import { healthRoutes } from "./health.ts"
import { projectRoutes } from "./projects.ts"

/** Every area of routes, one file each. */
const areas: readonly ((router: Router, services: Services) => void)[] = [
  healthRoutes,
  projectRoutes,
  fileRoutes,
]

export function allRoutes(services: Services): Router {
  const router = new Router()
  for (const area of areas) area(router, services)
  return router
}
