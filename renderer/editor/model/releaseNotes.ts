import { localStore } from "../../core/browserStorage.ts"
import type { ScreenGroup } from "./screenGroup.ts"

interface ReleaseNotesGroup {
  readonly ofScreen: {
    /** The running version; empty while it is not known. */
    readonly appVersion: string
  }
  readonly operations: {
    markReleaseNotesSeen(): void
  }
}

const storageKey = "kelvarin_release_notes_seen"

/** Whoever comes with a new version sees its notes once. */
export const releaseNotesGroup: ScreenGroup<ReleaseNotesGroup> = {
  ofScreen: { appVersion: "" },
  operations: (_set, get) => ({
    markReleaseNotesSeen() {
      const { appVersion } = get()
      if (appVersion) localStore.set(storageKey, appVersion)
    },
  }),
  effects: [
    {
      reads: () => [],
      run(_model, store) {
        import("../../core/appVersionModule.ts")
          .then(({ getAppVersion }) => getAppVersion())
          .then(appVersion => {
            store.setState({ appVersion })
            const seen = localStore.get(storageKey)
            // To somebody who begins here everything is new.
            if (!seen) store.getState().markReleaseNotesSeen()
            else if (appVersion && appVersion !== seen) store.getState().openDialog("releaseNotes")
          })
          .catch(error => console.warn("[Dashboard] No version, no release notes:", error))
      },
    },
  ],
}
