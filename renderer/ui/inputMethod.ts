/**
 * Keys belong to the input method until a word of another script is complete. Some browsers tell by the code alone.
 * Imported before all others, so that no other listener hears them.
 */
window.addEventListener(
  "keydown",
  event => {
    if (event.isComposing || event.keyCode === 229) event.stopImmediatePropagation()
  },
  { capture: true },
)
