import { type AuthTokenClaims, decodeAuthToken } from "../authToken.ts"
import { localStore } from "../browserStorage.ts"

/** Keeps a new token in this browser, and with the host where there is one. */
export function adoptToken(token: string): AuthTokenClaims {
  localStore.set("authToken", token)
  window.vscode?.postMessage({ type: "saveAuthToken", token })
  return decodeAuthToken(token)
}
