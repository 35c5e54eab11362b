/** The colour of a person for text: what stands out on a dark page would vanish on a light one. */
export function inkOf(color: string | undefined): string | undefined {
  return color && `color-mix(in srgb, ${color} 45%, var(--ink))`
}
