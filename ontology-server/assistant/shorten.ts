/** How much of a result may still be sent. */
interface Room {
  left: number
}

/** A record with no more than about so many characters in it: lists and texts end where the room does, with a note that says so. */
export function shorten<Result extends object>(
  result: Result,
  most: number,
): Result & { readonly note?: string } {
  const { length } = JSON.stringify(result)
  if (length <= most) return result
  const note = `Only about ${Math.max(most, 0)} of ${length} characters are shown. Ask for less at a time.`
  return { ...cut(result, { left: most - note.length }), note }
}

function cut<Part>(part: Part, room: Room): Part
function cut(part: unknown, room: Room): unknown {
  if (typeof part === "string") {
    const text = part.slice(0, Math.max(room.left, 0))
    room.left -= text.length
    return text
  }
  room.left -= 5
  if (Array.isArray(part)) {
    const members: unknown[] = []
    for (const member of part) {
      if (room.left <= 0) break
      members.push(cut(member, room))
    }
    return members
  }
  if (typeof part !== "object" || part === null) return part
  return Object.fromEntries(
    Object.entries(part).map(([name, value]) => {
      room.left -= name.length
      return [name, cut(value, room)]
    }),
  )
}
