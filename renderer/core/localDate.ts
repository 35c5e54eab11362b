const format = new Intl.DateTimeFormat(undefined, { dateStyle: "medium" })

/** A server's time as a date in the user's own writing; empty for none. */
export function localDate(time: string | undefined): string {
  const date = new Date(time ?? "")
  return Number.isNaN(date.getTime()) ? "" : format.format(date)
}
