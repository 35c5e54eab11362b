import { render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import { CollaborationContext } from "../collaboration/CollaborationContext.tsx"
import { createCollaboration } from "../collaboration/createCollaboration.ts"
import { AuthContext } from "../core/AuthContext.tsx"
import { createSession } from "../core/session.ts"
import { answerRequests } from "../editor/model/answerRequests.ts"
import type { ClassItem } from "../entities/classItem.ts"
import { ClassSelectorDialog } from "./ClassSelectorDialog.tsx"

const iri = (name: string) => `http://x.org/p#${name}`
const node = (name: string, children?: readonly ClassItem[], hasChildren = Boolean(children)): ClassItem => ({
  id: iri(name),
  label: name,
  hasChildren,
  ...(children && { children }),
})
const tree = [node("Thing", [node("Food", undefined, true), node("Dessert", undefined, true)])]

function draw(dialog: React.ReactNode) {
  const session = createSession()
  render(
    <AuthContext value={session}>
      <CollaborationContext value={createCollaboration(session)}>{dialog}</CollaborationContext>
    </AuthContext>,
  )
}

const row = (name: string) => screen.findByRole("treeitem", { name })

test.each([
  ["a list", (list: unknown) => list],
  ["a list in data", (data: unknown) => ({ data })],
  ["a list in classes", (classes: unknown) => ({ classes })],
])("subclasses come as %s, and a failed request can be repeated", async (_, wrap) => {
  let isDown = true
  answerRequests({
    "GET /api/ontology/classes/children/p1": ({ params }) => {
      if (isDown) throw new Error("No connection.")
      return wrap(params.parentIri === iri("Food") ? [node("Pie")] : [])
    },
  })
  draw(
    <ClassSelectorDialog isOpen classHierarchy={tree} projectId="p1" onSelect={vi.fn()} onClose={vi.fn()} />,
  )
  await userEvent.click(await row("Food"))
  await userEvent.keyboard("{ArrowRight}")
  await screen.findByText(/subclasses of “Food” could not be loaded: No connection/)
  isDown = false
  await userEvent.keyboard("{ArrowLeft}{ArrowRight}{ArrowRight}")
  await row("Pie")
  expect(screen.queryByText(/could not be loaded/)).toBeNull()
})

test("a class that was never loaded is found by its name, and the picker waits for the edit", async () => {
  answerRequests({
    "GET /api/ontology/search/p1": () => ({
      groups: { CLASS: [{ id: iri("Pie"), label: "Pie" }] },
      classAncestors: [
        { id: iri("Thing"), depth: 0 },
        { id: iri("Food"), depth: 1 },
        { id: iri("Dessert"), depth: 1 },
      ],
    }),
    "GET /api/ontology/classes/children/p1": () => [node("Pie"), node("Soup")],
  })
  const onClose = vi.fn()
  const onSelect = vi.fn(async (_: ClassItem) => {})
  onSelect.mockRejectedValueOnce(new Error("The server refuses."))
  draw(
    <ClassSelectorDialog isOpen classHierarchy={tree} projectId="p1" onSelect={onSelect} onClose={onClose} />,
  )
  await userEvent.keyboard("pie")
  await waitFor(() => expect(screen.getAllByRole("treeitem", { name: "Pie" })).toHaveLength(2))
  expect(screen.queryByRole("treeitem", { name: "Soup" })).toBeNull()

  await userEvent.keyboard("{Enter}{Enter}")
  await screen.findByText("The server refuses.")
  expect(onClose).not.toHaveBeenCalled()
  screen.getByText(iri("Pie"))
  await userEvent.click(screen.getByRole("button", { name: "OK" }))
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  expect(onSelect.mock.calls.map(([{ id }]) => id)).toEqual([iri("Pie"), iri("Pie")])
})
