import { notificationService } from "./notificationService.ts"

const shownFor = 8000

/** Tells why something failed until it is tried again: its success must not stand beside that. */
export class FailureNotice {
  #end = () => {}

  tell(title: string, message: string): void {
    this.end()
    const during = new Promise<void>(resolve => {
      this.#end = resolve
      setTimeout(resolve, shownFor)
    })
    notificationService.notify({ type: "error", title, message, during })
  }

  end(): void {
    this.#end()
  }
}
