/** Computes again only when an argument has become another value. */
export function rememberLast<Arguments extends readonly unknown[], Result>(
  compute: (...of: Arguments) => Result,
): (...of: Arguments) => Result {
  let last: { readonly of: Arguments; readonly result: Result } | undefined
  return (...of) => {
    const isSame = last?.of.every((value, index) => Object.is(value, of[index]))
    if (!last || !isSame) last = { of, result: compute(...of) }
    return last.result
  }
}
