/*
 * Runs the operations of the class tree on a screen store whose requests are answered by handlers,
 * and checks the rows and how many requests they took. The handlers look into a plain map of
 * subclasses at each request, so a test that alters the map after loading plays an edit on the
 * server. Time moves only when a test advances it: a call that has to wait is started first, then
 * the clock is moved, and then the result is awaited or checked.
 */
import { expect, test, vi } from "vitest"
import { ApiError } from "../../../core/ApiError.ts"
import { appliedChange } from "../../../core/testChange.ts"
import { holdTime } from "../../../core/testTime.ts"
import { type ClassItem, owlThing } from "../../../ontology/classItem.ts"
import { findNode } from "../../../ontology/entityTree.ts"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import { startEffects } from "../effects.ts"
import { showOntology } from "../testOntology.ts"
import { answerRequests } from "../testRequests.ts"
import { classHierarchyGroup } from "./classHierarchy.ts"

const topLevel = "GET /api/ontology/classes/top-level"
const children = "GET /api/ontology/classes/children"

holdTime()

const record = (id: string, hasChildren = true): ClassItem => ({ id, label: id, hasChildren })

/** A server that holds these classes, by the parent that they stand under. */
function serve(subclasses: Record<string, string[]>, overrides: Parameters<typeof answerRequests>[0] = {}) {
  // An id that is itself a key of the map gets hasChildren and can be expanded. With a: ["shared"]
  // that holds for a, but not for a leaf that has no entry.
  const records = (parent: unknown) =>
    (subclasses[String(parent)] ?? []).map(id => record(id, id in subclasses))
  return answerRequests({
    [topLevel]: () => ({ classes: records(owlThing), truncated: false }),
    [children]: ({ params }) => ({ data: records(params.parentIri) }),
    ...overrides,
  })
}

function openScreen() {
  const store = createEditorScreenStore()
  showOntology(store, "pizza")
  return store
}

async function openTree() {
  const store = openScreen()
  await store.getState().refreshClassHierarchy()
  return store
}

/**
 * Writes loaded rows as nested brackets, such as "a(b c)". A class whose subclasses have not been
 * read appears as its id alone, even if hasChildren is set.
 */
const outline = (nodes: readonly ClassItem[] = []): string =>
  nodes.map(({ id, children }) => (children?.length ? `${id}(${outline(children)})` : id)).join(" ")

const shownClasses = (store: ReturnType<typeof openScreen>) =>
  outline(store.getState().classHierarchy[0]?.children)

test("expanding loads the subclasses once, under every parent", async () => {
  const requests = serve({ [owlThing]: ["a", "b"], a: ["shared"], b: ["shared"], shared: ["leaf"] })
  const store = await openTree()
  for (const id of ["a", "b", "shared", "a", "a"]) await store.getState().toggleNode(id)
  expect(shownClasses(store)).toBe("a(shared(leaf)) b(shared(leaf))")
  // One request each for a, b and shared. The last two toggles close a and open it again, which
  // finds its rows still there.
  expect(requests.filter(({ name }) => name.startsWith(children))).toHaveLength(3)
  expect(store.getState().loadingNodes.size).toBe(0)
})

test("after an edit only what is in sight is read, at most five at a time, the rest once it comes into sight", async () => {
  const parents = Array.from({ length: 40 }, (_, index) => `c${index}`)
  const subclasses: Record<string, string[]> = { [owlThing]: parents }
  for (const id of parents) subclasses[id] = [`${id}.1`]
  let running = 0
  let most = 0
  const requests = serve(subclasses, {
    [children]: async ({ params }) => {
      most = Math.max(most, ++running)
      await new Promise(resolve => setTimeout(resolve, 10))
      running--
      return { data: subclasses[String(params.parentIri)]?.map(id => record(id, false)) }
    },
  })
  const store = await openTree()
  // Expanding does not go through the queue that limits requests, so all 40 may run together here.
  // That is why the highest count is reset before the refresh is measured.
  const expanded = Promise.all(parents.map(store.getState().toggleNode))
  await vi.advanceTimersByTimeAsync(100)
  await expanded

  for (const id of parents) subclasses[id]?.push(`${id}.new`)
  const end = startEffects(store, classHierarchyGroup.effects ?? [])
  store.getState().showParents(parents.slice(0, 12))
  // This lets the pause after scrolling pass and also the 2000 ms that must lie between two
  // refreshes, so the refresh below starts at once.
  await vi.advanceTimersByTimeAsync(2000)
  requests.length = 0
  most = 0
  const refreshed = store.getState().refreshClassHierarchy()
  await vi.advanceTimersByTimeAsync(100)
  await refreshed
  // One request for the top level and one for each of the 12 classes in sight. They run as five,
  // five and two, about 30 ms in all.
  expect([requests.length, most]).toEqual([1 + 12, 5])
  const isLatest = (id: string) => findNode(store.getState().classHierarchy, `${id}.new`) !== undefined
  expect(parents.filter(isLatest)).toEqual(parents.slice(0, 12))
  // Classes out of sight are only marked as stale: their former rows stay until they are read
  // again.
  expect(findNode(store.getState().classHierarchy, "c39.1")).toBeDefined()

  store.getState().showParents(parents.slice(30))
  await vi.advanceTimersByTimeAsync(200)
  // c30 to c39 have come into sight, which adds ten to the twelve. The 200 ms cover the 80 ms
  // pause after scrolling and two rounds of five.
  expect(parents.filter(isLatest)).toHaveLength(12 + 10)
  end()
})

test("refreshes that come together run once more, and one that comes early waits for its time", async () => {
  const requests = serve({ [owlThing]: ["a"] })
  const store = openScreen()
  const { refreshClassHierarchy } = store.getState()
  await Promise.all([refreshClassHierarchy(), refreshClassHierarchy(), refreshClassHierarchy()])
  // The first call runs; the other two only note that one more is wanted, which then follows
  // without the usual interval.
  expect(requests).toHaveLength(2)

  await vi.advanceTimersByTimeAsync(1000)
  void refreshClassHierarchy()
  void refreshClassHierarchy()
  await vi.advanceTimersByTimeAsync(990)
  // The last refresh began 1000 ms before these two calls, so the first of them waits for the
  // remaining 1000 ms and the second adds nothing. After 990 ms nothing may have been sent.
  expect(requests).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(10)
  expect(requests).toHaveLength(3)
})

test("a server that is not ready or busy is asked again, and the tree stays until it answers", async () => {
  let busy = 0
  serve(
    { [owlThing]: ["a"], a: ["b"] },
    {
      [children]: () => ({ warming: true }),
      [topLevel]: () => {
        if (busy-- > 0) throw Object.assign(new Error("busy"), { status: 503 })
        return { classes: [record("a")] }
      },
    },
  )
  const store = await openTree()
  const before = store.getState().classHierarchy
  const toggled = store.getState().toggleNode("a")
  // Nine attempts have eight pauses of 1500 ms between them. After the last one the class is
  // closed again, because it would be open without rows.
  await vi.advanceTimersByTimeAsync(8 * 1500)
  await toggled
  expect(store.getState().classHierarchy).toBe(before)
  expect(store.getState().loadingNodes.size).toBe(0)
  expect(store.getState().expandedNodes).not.toContain("a")

  // Two attempts fail with 503 and the third succeeds, after two pauses of 2000 ms. Advancing by 0
  // ms lets the first failure arrive without ending its pause.
  busy = 2
  const refreshed = store.getState().refreshClassHierarchy()
  await vi.advanceTimersByTimeAsync(0)
  expect(store.getState()).toMatchObject({ isLoadingClasses: true, classHierarchy: before })
  await vi.advanceTimersByTimeAsync(4000 + 8 * 1500)
  await refreshed
  expect(store.getState()).toMatchObject({ isLoadingClasses: false, loadingStatusMessage: "" })
})

test("what others have changed is read again when the answer gets lost", async () => {
  const subclasses: Record<string, string[]> = { [owlThing]: ["a"], a: ["b"] }
  let losses = 0
  serve(subclasses, {
    [children]: ({ params }) => {
      if (losses-- > 0) throw new ApiError("Network error")
      return { data: subclasses[String(params.parentIri)]?.map(id => record(id, false)) }
    },
  })
  const store = await openTree()
  await store.getState().toggleNode("a")
  store.getState().showParents(["a"])
  subclasses.a = ["b", "c"]
  // The change has marked a as stale, so a lost answer leads to another attempt instead of an
  // error. The 200 ms for a remote change and two pauses of 1500 ms make 3200 ms, within the 4000
  // below.
  losses = 2
  void store.getState().followChange(appliedChange({ lists: ["classes"], parents: ["a"] }), true)
  await vi.advanceTimersByTimeAsync(4000)
  expect(shownClasses(store)).toBe("a(b c)")
})

test("answers of a former project are dropped", async () => {
  let answer: (classes: unknown) => void = () => {}
  serve({}, { [topLevel]: () => new Promise(resolve => (answer = resolve)) })
  const store = openScreen()
  const refreshed = store.getState().refreshClassHierarchy()
  // The request has to be under way before the project changes, since its handler is what puts the
  // resolver into answer.
  await vi.advanceTimersByTimeAsync(0)
  showOntology(store, "wine")
  answer({ classes: [record("a")] })
  await refreshed.catch(() => {})
  expect(store.getState().classHierarchy).toEqual([])
})

test("a top-level class that is made while the tree is read anew does not go missing", async () => {
  const subclasses = { [owlThing]: ["a"] }
  let isSlow = false
  serve(subclasses, {
    [topLevel]: async () => {
      // The ids are taken before the delay, so the slow answer shows the state from before b was
      // made.
      const classes = subclasses[owlThing]?.map(id => record(id, false))
      if (isSlow) await new Promise(resolve => setTimeout(resolve, 300))
      return { classes }
    },
  })
  const store = await openTree()
  isSlow = true
  await vi.advanceTimersByTimeAsync(2000)
  void store.getState().refreshClassHierarchy()
  await vi.advanceTimersByTimeAsync(200)
  subclasses[owlThing] = ["a", "b"]
  // The change comes 200 ms after the refresh began, and the old answer 100 ms later. As the
  // request started before classesChangedAt, the root stays stale and is read once more.
  void store.getState().followChange(appliedChange({ lists: ["classes"], parents: [owlThing] }))
  await vi.advanceTimersByTimeAsync(2000)
  expect(shownClasses(store)).toBe("a b")
})

test("further pages of top-level classes are appended and survive a refresh", async () => {
  const all = Array.from({ length: 12_000 }, (_, index) => `c${index}`)
  serve(
    {},
    {
      [topLevel]: ({ params }) => {
        const offset = Number(params.offset ?? 0)
        const end = offset + Number(params.limit)
        expect(params.scope).toBe("active")
        // With pages of 5000 the offsets are 0, 5000 and 10,000. The last page ends beyond the
        // 12,000 classes, so it is not truncated.
        return { classes: all.slice(offset, end).map(id => record(id)), truncated: end < all.length }
      },
    },
  )
  const store = await openTree()
  const ids = () => store.getState().classHierarchy[0]?.children?.map(({ id }) => id) ?? []
  // 5000 classes and the row that offers the rest; that row is not counted when the next offset is
  // worked out.
  expect([ids().length, ids().at(-1)]).toEqual([5001, "__load_more_top_level__"])
  await store.getState().loadMoreTopLevel()
  expect([ids().length, ids().at(-1)]).toEqual([10_001, "__load_more_top_level__"])
  await vi.advanceTimersByTimeAsync(2000)
  await store.getState().refreshClassHierarchy()
  // The refresh asks for as many classes as are loaded, here 10,000, and not for one page, which
  // would take rows away from the user.
  expect(ids()).toHaveLength(10_001)
  const rest = store.getState().loadMoreTopLevel()
  // Something is changed meanwhile, or another copy shown.
  store.setState({ classesChangedAt: Date.now() + 1 })
  await rest
  expect([ids().length, ids().at(-1)]).toEqual([12_000, "c11999"])
  // The clock stands still and the comparison is strict, so the change needs the extra millisecond
  // to count as later than the start of the request. The new rows are kept, but the root is marked
  // for another reading.
  expect(store.getState().classHierarchy[0]?.isStale).toBe(true)
})
