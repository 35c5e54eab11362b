import type { RouteName, RouteRequest } from "../../../protocol/routes/routes.ts"
import { apiClient } from "../../core/apiClient.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"

/** The page's client for plugins, which name an ontology by its id: what they ask of it is asked of the copy that is shown. */
export function pluginClient(copy: OntologyCopy) {
  return {
    isVSCode: apiClient.isVSCode,
    get: apiClient.get.bind(apiClient),
    post: apiClient.post.bind(apiClient),
    put: apiClient.put.bind(apiClient),
    patch: apiClient.patch.bind(apiClient),
    delete: apiClient.delete.bind(apiClient),
    request<Name extends RouteName>(name: Name, request: RouteRequest<Name>) {
      const inCopy = { ...request, ...(name.includes("{pid}") && { copy }) }
      // The types know a request by its name alone.
      return apiClient.request(name, ...([inCopy] as never))
    },
  }
}
