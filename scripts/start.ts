/** Starts the application where it can be seen: in a window of its own, or without a display in the browser. */
await import(hasDisplay() ? "./startWindow.ts" : "./startInBrowser.ts")

function hasDisplay(): boolean {
  return (
    process.env.SHELL_HEADLESS === "1" ||
    process.platform !== "linux" ||
    Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
  )
}

export {}
