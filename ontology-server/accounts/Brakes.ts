import { nameKey } from "../../protocol/ontologyFiles.ts"
import { Refusal } from "../Refusal.ts"
import { Slowdown } from "./Slowdown.ts"

const second = 1000
const mostKnownPlaces = 100_000

/** Holds back whoever guesses passwords, or has mails sent to strangers, without keeping others from their work. */
export class Brakes {
  /**
   * Somebody who guesses is slowed down at once, for each name. All guesses at a name together are, too, so that many senders do not
   * help; but they shut nobody out of a place where that person has signed in before.
   */
  readonly #guesses = {
    ofSender: new Slowdown(5, 20 * second),
    atName: new Slowdown(60, 20 * second),
    // A whole course may sign in from one address at the same moment.
    fromAddress: new Slowdown(300, second),
  }
  readonly #mailings = {
    toAddress: new Slowdown(5, 60 * second),
    fromSender: new Slowdown(80, 10 * second),
  }
  readonly #knownPlaces = new Set<string>()

  /** Counts a try to sign in with `name`, or refuses it. */
  guess(name: string, sender: string): { succeeded(): void; wasNoGuess(): void } {
    const place = `${nameKey(name)} ${sender}`
    const tries = [
      { slowdown: this.#guesses.ofSender, who: place },
      { slowdown: this.#guesses.fromAddress, who: sender },
      ...(this.#knownPlaces.has(place) ? [] : [{ slowdown: this.#guesses.atName, who: nameKey(name) }]),
    ]
    slowDown(tries)
    const wasNoGuess = () => {
      for (const { slowdown, who } of tries) slowdown.forgive(who)
    }
    return {
      wasNoGuess,
      succeeded: () => {
        wasNoGuess()
        if (this.#knownPlaces.size >= mostKnownPlaces) this.#knownPlaces.clear()
        this.#knownPlaces.add(place)
      },
    }
  }

  /** Counts a mail that somebody wants to have sent, or refuses it. */
  mail(to: string, sender: string): void {
    slowDown([
      { slowdown: this.#mailings.toAddress, who: nameKey(to) },
      { slowdown: this.#mailings.fromSender, who: sender },
    ])
  }
}

function slowDown(tries: readonly { readonly slowdown: Slowdown; readonly who: string }[]): void {
  for (const { slowdown, who } of tries) {
    const retryAfter = Math.ceil(slowdown.wait(who) / second)
    if (retryAfter > 0)
      throw new Refusal(
        "tooMany",
        `There were too many attempts. Please try again in ${retryAfter} seconds.`,
        { retryAfter },
      )
  }
}
