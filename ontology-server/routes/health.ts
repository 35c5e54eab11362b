/*
 * Answers with a fixed status, without asking any other service.
 */
import type { Router } from "../http/Router.ts"

export function healthRoutes(router: Router): void {
  router.on("GET /actuator/health", () => ({ status: "UP" }), { open: true })
}
