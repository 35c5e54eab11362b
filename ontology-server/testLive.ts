/*
 * Opens a STOMP connection over SockJS for a test and gives back an object to listen, speak and
 * wait with. Messages are parsed, checked against the protocol and gathered in the array that
 * `listen` returned, so a test can keep that array and look at it later. A test that speaks should
 * await `settled` before it looks.
 */
import { Client, type StompHeaders } from "@stomp/stompjs"
import SockJS from "sockjs-client"
import { expect, onTestFinished } from "vitest"
import {
  type LiveReports,
  type LiveTopic,
  type LiveTopics,
  liveAddress,
  topicChecks,
} from "../protocol/liveTopics.ts"
import { tokenFor } from "./testPeople.ts"

export type TestPage = Awaited<ReturnType<typeof openTestPage>>

/** Somebody's page, as far as it listens and speaks; it ends with the test. */
export async function openTestPage(port: number, userId: string, token = tokenFor(userId)) {
  const refused: string[] = []
  const heard = new Map<string, unknown[]>()
  const client = new Client({
    webSocketFactory: () =>
      new SockJS(`http://127.0.0.1:${port}/ws`, null, { transports: ["websocket"], timeout: 120_000 }),
    connectHeaders: { Authorization: `Bearer ${token}` },
    reconnectDelay: 0,
    onStompError: ({ headers }) => refused.push(headers.message ?? ""),
  })
  onTestFinished(() => client.deactivate({ force: true }))

  function listen<Name extends LiveTopic>(name: Name, id = "", headers: StompHeaders = {}) {
    const address = liveAddress(name, id)
    const messages: LiveTopics[Name][] = []
    heard.set(address, messages)
    client.subscribe(
      address,
      ({ body }) => {
        const message: unknown = JSON.parse(body)
        // A message that fails the check is not gathered.
        if (!topicChecks[name](message)) throw new Error(`No page would believe ${body}`)
        messages.push(message as LiveTopics[Name])
      },
      headers,
    )
    return messages
  }

  const page = {
    client,
    refused,
    listen,
    /** Topics that were refused. */
    errors: [] as LiveTopics["/user/queue/errors"][],
    say<Name extends keyof LiveReports>(name: Name, id: string, message: LiveReports[Name]) {
      client.publish({ destination: liveAddress(name, id), body: JSON.stringify(message) })
    },
    /** Everything that was said or asked before has been dealt with, and what followed from it has arrived. */
    async settled() {
      // The receipt shows that the server has got as far as this message; the 40 ms leave time for
      // what it sends afterwards. The second round does the same for whatever the first has set
      // off.
      for (let round = 0; round < 2; round++) {
        const receipt = `${Math.random()}`
        const done = new Promise(resolve => client.watchForReceipt(receipt, resolve))
        client.publish({ destination: "/app/nothing", headers: { receipt } })
        await done
        await new Promise(resolve => setTimeout(resolve, 40))
      }
    },
  }
  client.activate()
  // Being refused ends the wait too, so a test can open a page with a bad token and read
  // `refused`. Only a connected page can subscribe, so otherwise `errors` stays empty.
  await expect.poll(() => client.connected || refused.length > 0, { interval: 5 }).toBe(true)
  if (client.connected) page.errors = listen("/user/queue/errors")
  return page
}
