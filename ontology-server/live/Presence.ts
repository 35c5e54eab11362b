/*
 * Keeps, for each ontology, the people who have it open, with their windows, their place and their
 * last activity. Reports add to this and are announced at once, except for cursor moves, which are
 * gathered and sent together. When the last window of a person leaves, a timer delays the removal,
 * and any report in time other than `USER_LEFT` cancels it.
 */
import { cursorColorFor } from "../../protocol/cursorColorFor.ts"
import type { PresenceReport } from "../../protocol/liveTopics.ts"
import type { PresenceMessage } from "../../protocol/records.ts"
import type { ListedUser } from "../../protocol/routes/collaboration.ts"
import type { User } from "../projects/User.ts"
import type { Page } from "./Live.ts"

interface Person {
  readonly user: User
  /** The windows in which they have the ontology open. */
  readonly pages: Set<Page>
  place: Pick<PresenceReport, "cursorPosition" | "selectedNodes">
  lastActivity: number
  /**
   * Runs only while `pages` is empty; `report` stops it when a window comes back.
   */
  leaving?: NodeJS.Timeout
}

/** In milliseconds: connections break now and then, and pages are loaded anew. */
const shortBreak = 15_000
/** After a start all come back, which is no news. */
const comingBack = 60_000
/** 200 people who click around would else cost more than all edits. */
const placeInterval = 500

/** Who has which ontology open, and what they look at. */
export class Presence {
  readonly #tell: (ontologyId: string, message: PresenceMessage) => void
  readonly #people = new Map<string, Map<string, Person>>()
  /**
   * The key is the person, so many moves within one interval become one message with the latest
   * place.
   */
  readonly #moved = new Map<Person, string>()
  #timer: NodeJS.Timeout | undefined
  readonly #start = Date.now()

  constructor(tell: (ontologyId: string, message: PresenceMessage) => void) {
    this.#tell = tell
  }

  /**
   * Also lists those whose last window has just gone, until their short break is over.
   */
  people(ontologyId: string): readonly ListedUser[] {
    return [...(this.#people.get(ontologyId)?.values() ?? [])].map(
      ({ user: { id, name }, lastActivity, place }) => ({
        userId: id,
        username: name,
        color: cursorColorFor(id),
        lastActivity,
        ...place,
      }),
    )
  }

  /** What a window shows, as far as it has told. */
  ofPage(page: Page): (Pick<ListedUser, "lastActivity"> & { readonly projectId: string }) | undefined {
    // The activity is that of the person in this ontology, so it may come from another of their
    // windows.
    for (const [projectId, people] of this.#people)
      for (const { pages, lastActivity } of people.values())
        if (pages.has(page)) return { projectId, lastActivity }
    return undefined
  }

  report(
    page: Page,
    user: User,
    ontologyId: string,
    { type, cursorPosition, selectedNodes }: PresenceReport,
  ): void {
    if (type === "USER_LEFT") {
      this.leave(page, ontologyId)
      return
    }
    const people = this.#people.get(ontologyId) ?? new Map<string, Person>()
    this.#people.set(ontologyId, people)
    const known = people.get(user.id)
    const person = known ?? { user, pages: new Set(), place: {}, lastActivity: 0 }
    people.set(user.id, person)
    // Otherwise the pending removal would take away somebody who has returned.
    clearTimeout(person.leaving)
    person.pages.add(page)
    person.lastActivity = Date.now()
    if (type === "CURSOR_MOVED") {
      // The place is replaced as a whole: a report without `selectedNodes` drops the earlier
      // selection.
      person.place = { cursorPosition, selectedNodes }
      this.#moved.set(person, ontologyId)
      this.#timer ??= setTimeout(() => this.#tellPlaces(), placeInterval)
    } else {
      // Whoever returns within 15 seconds is still known and counts as active, not as joined. So
      // does everybody in the first 60 seconds after the start.
      const isNews = !known && Date.now() - this.#start > comingBack
      this.#tell(ontologyId, messageOf(isNews ? "USER_JOINED" : "USER_ACTIVE", person, ontologyId))
    }
  }

  /** Closes one ontology in a window, or whatever that has open. */
  leave(page: Page, ontologyId?: string): void {
    const ids = ontologyId === undefined ? [...this.#people.keys()] : [ontologyId]
    // The user is not given, so all people are searched for the window. `delete` is true only if
    // it was there, so leaving twice starts no second timer.
    for (const id of ids)
      for (const person of this.#people.get(id)?.values() ?? [])
        if (person.pages.delete(page) && person.pages.size === 0)
          person.leaving = setTimeout(() => this.#remove(id, person), shortBreak).unref()
  }

  #remove(ontologyId: string, person: Person): void {
    const people = this.#people.get(ontologyId)
    people?.delete(person.user.id)
    // An ontology with nobody left keeps no empty map.
    if (people?.size === 0) this.#people.delete(ontologyId)
    this.#tell(ontologyId, messageOf("USER_LEFT", person, ontologyId))
  }

  #tellPlaces(): void {
    // Must be cleared, as `??=` in `report` starts a new timer only when there is none.
    this.#timer = undefined
    for (const [person, ontologyId] of this.#moved)
      this.#tell(ontologyId, messageOf("CURSOR_MOVED", person, ontologyId))
    this.#moved.clear()
  }
}

/**
 * `timestamp` is the last activity, not the time of sending: in `USER_LEFT` it lies at least the
 * short break back.
 */
function messageOf(
  type: string,
  { user, place, lastActivity }: Pick<Person, "user" | "place" | "lastActivity">,
  projectId: string,
): PresenceMessage {
  const { id: userId, name: username } = user
  return {
    type,
    userId,
    username,
    color: cursorColorFor(userId),
    timestamp: lastActivity,
    projectId,
    ...place,
  }
}
