/** No system lets a program open thousands of files at a time. */
const mostAtOnce = 16

/** Waits for work on many files, several at a time; the results are in the order of the items. */
export async function severalAtOnce<Item, Result>(
  items: Iterable<Item>,
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = []
  const waiting = [...items].entries()
  const goOn = async () => {
    for (const [index, item] of waiting) results[index] = await work(item)
  }
  await Promise.all(Array.from({ length: mostAtOnce }, goOn))
  return results
}
