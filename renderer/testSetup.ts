import { cleanup, configure } from "@testing-library/react"
import { afterEach } from "vitest"
import "./ui/inputMethod.ts"

// A busy machine takes its time.
configure({ asyncUtilTimeout: 60_000 })

// Browsers have it; jsdom does not yet.
Blob.prototype.arrayBuffer ??= function (this: Blob) {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as ArrayBuffer)
    reader.onerror = () => reject(reader.error)
    reader.readAsArrayBuffer(this)
  })
}

// Nothing scrolls in jsdom, which draws nothing.
Element.prototype.scrollIntoView ??= () => {}
Element.prototype.checkVisibility ??= function (this: Element) {
  return !this.closest("[hidden]")
}
Element.prototype.scrollBy ??= () => {}
Document.prototype.elementFromPoint ??= () => null

afterEach(() => {
  cleanup()
  localStorage.clear()
  sessionStorage.clear()
})
