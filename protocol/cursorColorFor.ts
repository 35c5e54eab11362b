const colors = [
  "#FF6B6B",
  "#4ECDC4",
  "#45B7D1",
  "#FFA07A",
  "#98D8C8",
  "#F7DC6F",
  "#BB8FCE",
  "#85C1E2",
  "#F8B739",
  "#52C5B6",
] as const

/** The colour by which everybody knows a person, whatever screen they look at. */
export function cursorColorFor(userId: string): string {
  const sum = userId.split("").reduce((total, letter) => total + letter.charCodeAt(0), 0)
  return colors[sum % colors.length]!
}
