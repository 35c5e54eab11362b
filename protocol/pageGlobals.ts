import type { DesktopBridge } from "./desktopBridge.ts"
import type { HostChannel } from "./hostMessages.ts"

/** The window globals by which the page's hosts and the page itself speak to each other. */
declare global {
  interface Window {
    desktopBridge?: DesktopBridge
    vscode?: HostChannel
    __KELVARIN_BROWSER_BRIDGE__?: boolean
    __KELVARIN_NATIVE_VSCODE_BRIDGE__?: boolean
    __KELVARIN_CONFIG__?: { readonly IS_WEB_EXTENSION?: boolean; readonly [setting: string]: unknown }
    __DESKTOP_API_URL__?: string
    __DESKTOP_LAUNCH_KEY__?: string
    __DESKTOP_MODE__?: boolean
    /** The ontology that the editor screen shows; the desktop asks for it when the window closes. */
    __KELVARIN_PROJECT_ID__?: string | null
    /** The file on this computer that this ontology came from; the desktop offers to update it when the window closes. */
    __KELVARIN_FILE_ON_DISK__?: {
      readonly readName: () => string | undefined
      readonly update: () => Promise<boolean>
    }
    /** Who works in the editor screen, for a code editor around the page. */
    vscodeUser?: { readonly id?: string | undefined; readonly email: string; readonly username: string }
    /** Expands or collapses an entity in the tree of the open editor screen. */
    toggleNode?: (nodeId: string) => Promise<void>
    /** What the page offers plugin bundles beside its own copies of the libraries they are built on. */
    API_BASE_URL?: string
    authenticatedFetch?: (url: string, options?: RequestInit) => Promise<Response>
    getAuthHeaders?: (headers?: Readonly<Record<string, string>>) => Record<string, string>
  }
}
