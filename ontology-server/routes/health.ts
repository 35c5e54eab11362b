import type { Router } from "../http/Router.ts"

export function healthRoutes(router: Router): void {
  router.get("/actuator/health", () => ({ status: "UP" }), { open: true })
}
