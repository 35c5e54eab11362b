/*
 * Checks how model output is cleaned and redrawn, and how usage is put into words. The first two
 * tests render the answer component and look at the resulting DOM, the last calls the text helpers
 * directly.
 */
import { render } from "@testing-library/react"
import { expect, test } from "vitest"
import { MarkdownAnswer } from "./MarkdownAnswer.tsx"
import { formatTokenUsage, previewToolResult, sumTokenUsage } from "./usageTexts.ts"

test("what a model writes becomes text without scripts, images and styles; links lead out of the page only", () => {
  const { container } = render(
    <MarkdownAnswer
      text={`**Bold**, [out](https://x.org), [mail](mailto:a@x.org), [run](javascript:alert(1)), [in](/api)

<img src="https://x.org/spy.png" onerror="alert(1)"> ![](https://x.org/spy.png)
<p style="color:red" onclick="alert(1)" data-x="1" aria-label="x" id="root" class="x">kept</p>
<iframe src="https://x.org"></iframe><script>alert(1)</script><style>* { display: none }</style>

3. third`}
    />,
  )
  const links = [...container.querySelectorAll("a")]
  // The javascript link and the relative one stay as elements but lose their href.
  expect(links.map(link => link.getAttribute("href"))).toEqual([
    "https://x.org",
    "mailto:a@x.org",
    null,
    null,
  ])
  expect(links[0]?.rel).toBe("noopener noreferrer")
  // The list keeps the number it was written with, which needs the start attribute to be allowed.
  expect(container.querySelector("ol")?.start).toBe(3)
  expect(container.textContent).toContain("kept")
  // Looking for "alert" also proves that the script's text is gone, not just its tag.
  expect(container.innerHTML).not.toMatch(/img|iframe|script|style|onclick|data-|aria-|id=|alert|spy/)
})

test("while an answer grows, only its last paragraph is drawn again", () => {
  const { container, rerender } = render(<MarkdownAnswer text={"One.\n\n- a\n- b\n\nTh"} />)
  const [one, list, last] = container.querySelectorAll("p, ul")
  rerender(<MarkdownAnswer text={"One.\n\n- a\n- b\n\nThree."} />)
  const after = container.querySelectorAll("p, ul")
  // Compares the nodes themselves: the same node means that the block was not drawn again.
  expect([after[0] === one, after[1] === list, after[2] === last]).toEqual([true, true, false])
  expect(after[2]?.textContent).toBe("Three.")
})

test("usage is told in few words", () => {
  const usage = { inputTokens: 1200, outputTokens: 80, latencyMs: 1500 }
  expect(formatTokenUsage(usage)).toBe("1,200 in · 80 out · 1.5 s")
  // A missing output count adds nothing, and 1500 + 999.4 ms rounds to 2.5 s.
  expect(formatTokenUsage(sumTokenUsage([usage, { inputTokens: 1, latencyMs: 999.4 }]))).toBe(
    "1,201 in · 80 out · 2.5 s",
  )
  expect(formatTokenUsage({ latencyMs: 999.4 })).toBe("999 ms")
  // The quotes make 802 characters, cut to 800 plus the ellipsis.
  expect(previewToolResult("x".repeat(800))).toHaveLength(801)
})
