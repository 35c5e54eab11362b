/**
 * Makes sure that no service worker is ever registered: the page is served by its host, and a worker left
 * behind would go on serving an old version of it.
 */
export function disableServiceWorkers(): void {
  // The browser's lies on the prototype; an own one is what this left there before.
  if (!("serviceWorker" in navigator) || Object.hasOwn(navigator, "serviceWorker")) return
  const container = inertServiceWorkers()
  try {
    // An own property stands before the browser's, which lies on the prototype.
    Reflect.deleteProperty(navigator, "serviceWorker")
    Object.defineProperty(navigator, "serviceWorker", { value: Object.freeze(container) })
  } catch (error) {
    console.error("Could not override serviceWorker property", error)
    try {
      const { register, getRegistration, getRegistrations } = container
      Object.assign(navigator.serviceWorker, { register, getRegistration, getRegistrations })
    } catch {
      // Nothing in the page registers one; this only guards against libraries.
    }
  }
}

const inertTarget = {
  addEventListener() {},
  removeEventListener() {},
  dispatchEvent: () => false,
}

function inertServiceWorkers() {
  const registration = {
    ...inertTarget,
    installing: null,
    waiting: null,
    active: null,
    unregister: async () => true,
    update: async () => {},
  }
  return {
    ...inertTarget,
    controller: null,
    ready: new Promise<never>(() => {}),
    register: async () => registration,
    getRegistration: async () => undefined,
    getRegistrations: async () => [],
  }
}
