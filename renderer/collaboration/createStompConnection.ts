import { Client } from "@stomp/stompjs"
// The package's main file needs Node.
import SockJS from "sockjs-client/dist/sockjs.min.js"
import { bearer } from "../../protocol/bearer.ts"
import { subscribeOnlineStatus } from "../core/hostEnvironment.ts"
import {
  collabReconnectDelay,
  type LiveClient,
  type LiveConnectionEvents,
  stompAuthErrorAction,
} from "./liveConnection.ts"

export interface StompConnectionCallbacks extends LiveConnectionEvents {
  /** The token to connect with; none when nobody is signed in. */
  getToken(): string | null | undefined
  refreshToken(): Promise<string | null | undefined>
}

export interface StompConnection {
  activate(): void
  stop(): void
}

/** Long enough for a busy server, also for the first answer about the transport. */
const connectionTimeout = 15_000
const heartBeat = 10_000

/** Ends early when the network comes back: somebody who opens their laptop again sees old things until then. */
function pauseBeforeTry(time: number): Promise<void> {
  return new Promise(resolve => {
    const end = () => {
      clearTimeout(timer)
      unsubscribe()
      resolve()
    }
    const timer = setTimeout(end, time)
    const unsubscribe = subscribeOnlineStatus(isOnline => {
      if (isOnline) end()
    })
  })
}

/**
 * One connection to the server, which comes back by itself until it is stopped or the session is over. `callbacks` gives the owner's
 * latest ones.
 */
export function createStompConnection(
  address: string,
  callbacks: () => StompConnectionCallbacks,
): StompConnection {
  let tries = 0
  let hasConnected = false
  let isLossLogged = false
  let hasRefreshed = false
  let isStopped = false
  let token: string | null | undefined
  let refreshed: string | undefined

  const stomp = new Client({
    webSocketFactory: () =>
      new SockJS(address, undefined, { transports: "websocket", timeout: connectionTimeout }),
    reconnectDelay: 100,
    connectionTimeout: connectionTimeout,
    heartbeatIncoming: heartBeat,
    heartbeatOutgoing: heartBeat,

    async beforeConnect() {
      if (tries > 0) await pauseBeforeTry(collabReconnectDelay(tries - 1, Math.random()))
      if (isStopped) return
      tries++
      token = refreshed ?? callbacks().getToken()
      refreshed = undefined
      if (token) stomp.connectHeaders = bearer(token)
      else giveUp("AUTH_MISSING")
    },

    onConnect() {
      const isBack = hasConnected
      hasConnected = true
      isLossLogged = hasRefreshed = false
      tries = 0
      callbacks().onConnected(client, isBack)
    },

    onWebSocketClose() {
      callbacks().onDown()
      if (isStopped || isLossLogged) return
      isLossLogged = true
      console.warn("[CollaborationContext] Live connection lost, retrying with backoff")
    },

    onStompError({ headers }) {
      const message = headers.message?.trim() ?? ""
      const action = stompAuthErrorAction(message, hasRefreshed)
      if (action === "stop") giveUp(message)
      if (action === "refresh") void refresh(message)
      // Else the server closes the socket, and the client tries again.
    },
  })

  const client: LiveClient = {
    get connected() {
      return stomp.connected
    },
    subscribe(destination, onMessage, headers) {
      const subscription = stomp.subscribe(destination, ({ body }) => onMessage(body), { ...headers })
      return () => {
        // What was subscribed on a lost connection went with it.
        if (stomp.connected) subscription.unsubscribe()
      }
    },
    publish: (destination, record) => stomp.publish({ destination, body: JSON.stringify(record) }),
  }

  async function refresh(message: string): Promise<void> {
    hasRefreshed = true
    const former = token
    await stomp.deactivate()
    const latest = await callbacks()
      .refreshToken()
      .catch(() => undefined)
    if (isStopped) return
    if (!latest || latest === former) {
      giveUp(message)
      return
    }
    refreshed = latest
    tries = 0
    stomp.activate()
  }

  function giveUp(reason: string): void {
    if (isStopped) return
    isStopped = true
    void stomp.deactivate()
    callbacks().onGiveUp(reason)
  }

  return {
    activate: () => stomp.activate(),
    stop() {
      isStopped = true
      callbacks().onClosing(client)
      void stomp.deactivate()
    },
  }
}
