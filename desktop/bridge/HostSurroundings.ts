import type { HostToPageMessage } from "../../protocol/hostMessages.ts"
import type { ImportStatusRecord } from "../../protocol/records.ts"
import type { ChannelAnswer, RequestChannel, RequestChannels } from "../../protocol/requestChannels.ts"

/** Asks the desktop process over one of its request channels. */
export type ChannelRequest = <Channel extends RequestChannel>(
  channel: Channel,
  ...args: Parameters<RequestChannels[Channel]>
) => Promise<ChannelAnswer<Channel>>

/** The desktop process behind the bridge script and the page before it. */
export interface HostSurroundings {
  /** The address of every request that the bridge makes itself. */
  readonly DESKTOP_API: string
  readonly request: ChannelRequest
  readonly toggleDevTools: () => void
  readonly localStorage: Pick<Storage, "getItem" | "setItem">
  readonly postToPage: (message: HostToPageMessage) => void
  readonly announceImport: (progress: ImportStatusRecord) => void
  /** Hands the user a file through the page's download. */
  readonly saveFile: (content: Blob, filename: string) => void
}

/** The desktop's stored sign-in token, else the page's own; empty without one. */
export async function getAuthToken({
  request,
  localStorage,
}: Pick<HostSurroundings, "request" | "localStorage">): Promise<string> {
  const stored = await request("auth:get").catch(() => null)
  return stored || localStorage.getItem("authToken") || ""
}
