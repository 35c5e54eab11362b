import { localStore } from "../browserStorage.ts"

/** Keeps a new token in this browser, and with the host where there is one. */
export function adoptToken(token: string): void {
  localStore.set("authToken", token)
  window.vscode?.postMessage({ type: "saveAuthToken", token })
}
