import DOMPurify from "dompurify"
import { Marked, type Token } from "marked"

/** What a model writes is outside input: it becomes formatted text, without scripts, images or styles. */

const marked = new Marked({ gfm: true, breaks: true, async: false })
/** An instance of its own, so that the rule for links reaches nobody else. */
const purifier = DOMPurify(window)

const allowed = {
  ALLOWED_TAGS:
    "p br strong em del code pre blockquote ul ol li h1 h2 h3 h4 h5 h6 a table thead tbody tr th td hr".split(
      " ",
    ),
  ALLOWED_ATTR: ["href", "target", "rel", "start"],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  RETURN_DOM_FRAGMENT: true as const,
}

purifier.addHook("afterSanitizeAttributes", element => {
  if (element.tagName !== "A") return
  if (/^(?:https?|mailto):/i.test(element.getAttribute("href") ?? "")) {
    element.setAttribute("target", "_blank")
    element.setAttribute("rel", "noopener noreferrer")
  } else element.removeAttribute("href")
})

/** The paragraphs, lists and other blocks of a text: while it grows, all but the last stay as they are. */
export function blocksOf(markdown: string): readonly Token[] {
  return marked.lexer(markdown).filter(({ type }) => type !== "space" && type !== "def")
}

export function renderBlock(block: Token): DocumentFragment {
  return purifier.sanitize(marked.parser([block]), allowed) ?? document.createDocumentFragment()
}
