/** For tests: an answer that comes when the test says so. */
export function lateAnswer() {
  let resolve = (): void => {}
  let reject = (_: unknown): void => {}
  const promise = new Promise<void>((onDone, onFailed) => {
    resolve = onDone
    reject = onFailed
  })
  return { promise, resolve: () => resolve(), reject: (error: unknown) => reject(error) }
}
