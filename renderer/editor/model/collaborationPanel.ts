/*
 * Gives the screen one flag, closed at first, with no operations or effects.
 */
import type { ScreenGroup } from "./screenGroup.ts"

interface CollaborationPanelGroup {
  readonly ofScreen: {
    readonly collaborationPanelOpen: boolean
  }
}

export const collaborationPanelGroup: ScreenGroup<CollaborationPanelGroup> = {
  ofScreen: { collaborationPanelOpen: false },
}
