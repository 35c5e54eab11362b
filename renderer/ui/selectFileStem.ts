/** Selects a file name up to its ending, so that typing keeps the ending. */
export function selectFileStem(input: HTMLInputElement): void {
  const dot = input.value.lastIndexOf(".")
  input.setSelectionRange(0, dot > 0 ? dot : input.value.length)
}
