import { PartOfElectron } from "./PartOfElectron.ts"

class Session extends PartOfElectron {
  /** The shell grants a page nothing that would need to be asked for. */
  setPermissionRequestHandler(): void {}
  setPermissionCheckHandler(): void {}
}

export const session = { defaultSession: new Session() }
