/** The lines above everything else in a text whose comments begin with "#". */
export function headComment(text: string): string {
  const lines = /^\uFEFF?\s*((?:#.*(?:\r?\n|$))+)/.exec(text)?.[1] ?? ""
  return lines.trimEnd().replace(/^# ?/gm, "").replaceAll("\r", "")
}

export function commentLines(comment: string): string {
  return comment.replace(/^(?=.)/gm, "# ").replace(/^$/gm, "#")
}
