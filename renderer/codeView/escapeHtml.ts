const escapes: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
}

/** Every line passes through this before any markup is added to it. */
export function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, character => escapes[character]!)
}

const characters = new Map(Object.entries(escapes).map(([character, entity]) => [entity, character]))

/** Changes the text between the tags of a line's markup, each run by itself; tags and escapes are never split. */
export function mapText(html: string, change: (text: string) => string): string {
  return html.replace(/(<[^>]*>)|[^<]+/g, (run, tag) =>
    tag ? run : change(run.replace(/&(?:amp|lt|gt|quot|#39);/g, entity => characters.get(entity)!)),
  )
}
