/** False only when the browser knows that there is no network. */
export function isOnline(): boolean {
  return navigator.onLine !== false
}
