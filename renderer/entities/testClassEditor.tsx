/*
 * Puts a class editor on screen for tests, with the GET and POST requests of `apiClient` answered
 * from a table instead of a server. `openClassEditor` installs the spies, fills a store and then
 * draws the pane, so even the first reading meets the table. A test may replace single answers,
 * choose a class with `select`, and find in `requests` what was asked, in order.
 */
import { act, render } from "@testing-library/react"
import { vi } from "vitest"
import { CollaborationContext } from "../collaboration/CollaborationContext.tsx"
import { createCollaboration } from "../collaboration/createCollaboration.ts"
import { AuthContext } from "../core/AuthContext.tsx"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { createSession } from "../core/session.ts"
import { EntityPane } from "../editor/layout/EntityPane.tsx"
import { createEditorScreenStore, type EditorScreenStore } from "../editor/model/createEditorScreenStore.ts"
import { EditorScreenContext } from "../editor/model/EditorScreenContext.ts"
import type { ClassItem } from "../ontology/classItem.ts"

const user = { token: "t", userId: "me", username: "Me", email: "me@x.org", roles: [], isAdmin: false }

/**
 * The subject is the `classIri` of the request, or the joined operation types of a POST.
 */
type Answer = (subject: string, url: string) => unknown

/** The editor of a class beside a tree with Pizza, Pasta and Soup; the answers are given by the end of the path. */
export function openClassEditor(answers: Readonly<Record<string, Answer>> = {}) {
  const requests: string[] = []
  // Shared by both spies. Being async, it turns an answer that throws into a rejected request.
  const ask = async (url: string, parameters: object = {}, signal?: AbortSignal) => {
    const path = url.split("?")[0] ?? url
    const query = new URLSearchParams(url.split("?")[1])
    for (const [name, value] of Object.entries(parameters)) query.set(name, String(value))
    const subject = query.get("classIri") ?? ""
    // The first name found in the path wins, and the standard names come before new ones. A new
    // name is therefore passed over when its path also holds a standard one. If none fits, the
    // whole path is logged and the answer is undefined.
    const part = Object.keys({ ...standard, ...answers }).find(name => path.includes(name)) ?? path
    requests.push(`${part} ${subject}`.trim())
    const answer = (answers[part] ?? standard[part])?.(subject, url)
    // Lets a reading be cancelled while its answer is a promise that never settles.
    const cancelled = new Promise((_, reject) =>
      signal?.addEventListener("abort", () => reject(new ApiError("canceled"))),
    )
    return Promise.race([answer, cancelled])
  }
  vi.spyOn(apiClient, "get").mockImplementation(
    (url, parameters, options) => ask(url, parameters, options?.signal) as never,
  )
  vi.spyOn(apiClient, "post").mockImplementation((url, body) => {
    // Two operations of types `a` and `b` sent to `mutations` are logged as `mutations a,b`.
    const types = (body as { ops?: { type: string }[] } | undefined)?.ops?.map(({ type }) => type) ?? []
    return ask(url, { classIri: types.join(",") }) as never
  })

  const store = createEditorScreenStore({ user })
  const classes = ["Pizza", "Pasta", "Soup"].map((name): ClassItem => ({ id: iri(name), label: name }))
  store.setState({
    currentProjectId: "p",
    copy: sharedCopy("p"),
    classHierarchy: classes,
    objectProperties: [{ id: iri("has"), label: "has", type: "ObjectProperty" }],
  })
  return {
    store,
    collaboration: drawEntityPane(store),
    requests,
    // A name other than the three clears the selection. `act` lets the pane redraw before the test
    // goes on.
    select: (name: string) =>
      act(() => store.setState({ selectedItem: classes.find(({ label }) => label === name) ?? null })),
  }
}

/** Shows the editor of whatever the store has selected, or another part of the screen. */
export function drawEntityPane(store: EditorScreenStore, pane = <EntityPane />) {
  const session = createSession()
  session.setState({ user })
  const collaboration = createCollaboration(session)
  render(
    <AuthContext value={session}>
      <CollaborationContext value={collaboration}>
        <EditorScreenContext value={store}>{pane}</EditorScreenContext>
      </CollaborationContext>
    </AuthContext>,
  )
  return collaboration
}

export const iri = (name: string) => `http://x.org/menu#${name}`

/** Details that tell the class by its superclass. */
export const detailsOf = (subject: string) => ({
  id: subject,
  annotations: {},
  subClassOfAxioms: [{ id: iri("Food"), type: "SubClassOf", definition: `Kind of ${subject.split("#")[1]}` }],
})

/**
 * Keys are pieces of a path, compared with `includes`.
 */
const standard: Readonly<Record<string, Answer>> = {
  "classes/annotations": subject => ({ id: subject, annotations: {} }),
  "classes/details": detailsOf,
  "classes/instances": () => [],
  "classes/usage": () => [],
  "unsatisfiable-classes-quick": () => ({ unsatisfiableClasses: [] }),
  "cache-status": () => ({ owlapiReady: true }),
  mutations: () => ({}),
  "/rename": () => ({}),
}
