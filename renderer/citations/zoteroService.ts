/*
 * Connects the renderer to the Zotero web API: it keeps the user's settings, loads items with them
 * and turns an item into citation text. Requests for library items build on `getConfig`, which
 * joins the key, sealed by the desktop or kept in local storage, with the other stored settings.
 * Loaded items stay in `cachedItems` until the settings are saved or cleared, and single citations
 * are looked up there before the network is asked. For output, a raw item is first reduced to a
 * `CitationItem`, from which the Turtle, RDF/XML, BibTeX and citation file forms are made. Callers
 * that need the sealed key wait for `ready` first.
 */
import type { ZoteroConfig, ZoteroCreator, ZoteroItem } from "../../protocol/records.ts"
import {
  fetchZoteroItems,
  type ZoteroPage,
  zoteroAddresses,
  zoteroHeaders,
  zoteroLibraryPath,
  zoteroPageSize,
} from "../../protocol/zotero.ts"
import { localStore } from "../core/browserStorage.ts"
import { zoteroSettingKeys } from "../core/hostEnvironment.ts"
import { readField, readList, readText } from "../core/readField.ts"
import { citationIri, yearIn } from "./citationFields.ts"
import { citationJsonLdContext } from "./citationJsonLdContext.ts"
import { escapeIri, escapeTurtle, escapeXml, escapeXmlComment } from "./escapes.ts"

/** A library item, reduced to what a citation can say. */
export interface CitationItem {
  readonly key: string
  readonly title: string
  readonly creators: readonly Required<Omit<ZoteroCreator, "name">>[]
  readonly date: string
  readonly doi?: string
  readonly url?: string
  readonly itemType: string
  readonly abstractNote?: string
  readonly publicationTitle?: string
  readonly volume?: string
  readonly issue?: string
  readonly pages?: string
  readonly publisher?: string
  readonly tags?: ZoteroItem["data"]["tags"]
}

/** The address of an organisation's own service, where the serving page names one. */
function addressOf(setting: string, otherwise: string): string {
  // The serving page's setting wins over the `VITE_` variable of the build. An empty string from
  // the page also hides the variable and leads to `otherwise`, because `??` passes over only null
  // and undefined.
  const told = window.__KELVARIN_CONFIG__?.[setting] ?? import.meta.env[`VITE_${setting}`]
  return (typeof told === "string" && told) || otherwise
}

const zoteroKeySettings = () => addressOf("ZOTERO_KEYS_URL", zoteroAddresses.keySettings)
export const newZoteroKey = () => addressOf("ZOTERO_NEW_KEY_URL", zoteroAddresses.newKey)

/** Reads the user's own Zotero library, with the user's key. */
export class ZoteroService {
  readonly baseUrl: string
  /** What the last full load has brought. */
  cachedItems: readonly ZoteroItem[] | undefined
  /** The desktop keeps the key sealed, where the system can do that; it is read once. */
  #sealedKey: string | undefined
  /** From then on `getConfig` knows the key. */
  readonly ready: Promise<void>

  constructor(baseUrl = addressOf("ZOTERO_API_URL", zoteroAddresses.api)) {
    // Paths are joined on with a "/" of their own, so slashes at the end go: `api//` becomes
    // `api`.
    this.baseUrl = baseUrl.replace(/\/+$/, "")
    this.ready = this.#readSealedKey()
  }

  getConfig(): ZoteroConfig | undefined {
    // The sealed key goes before the one in local storage. Before `ready` has settled, only the
    // latter can be found.
    const apiKey = this.#sealedKey || localStore.get(zoteroSettingKeys.apiKey)
    const userId = localStore.get(zoteroSettingKeys.userId)
    // Key and user are both needed, even for a group library; with either missing, the service
    // counts as not configured.
    if (!apiKey || !userId) return undefined
    const groupId = localStore.get(zoteroSettingKeys.groupId)
    return {
      apiKey,
      userId,
      libraryType: localStore.get(zoteroSettingKeys.libraryType) === "group" ? "group" : "user",
      ...(groupId && { groupId }),
    }
  }

  isConfigured(): boolean {
    return this.getConfig() !== undefined
  }

  /** An empty value leaves the stored one in place. */
  saveConfig({ apiKey, ...others }: ZoteroConfig): void {
    this.#saveKey(apiKey)
    for (const name of ["userId", "libraryType", "groupId"] as const)
      if (others[name]) localStore.set(zoteroSettingKeys[name], others[name])
    // The items came from the library of the earlier settings; kept, they would let
    // `getCitationMetadata` answer from the wrong one.
    this.cachedItems = undefined
  }

  /** Finds out whose key it is; undefined when Zotero does not say. */
  async saveConfigAutoResolve(config: Omit<ZoteroConfig, "userId">): Promise<string | undefined> {
    // The key is proven before anything is stored: when the request throws or names no user, the
    // earlier settings stay as they are.
    const userId = await this.fetchUserIdFromApiKey(config.apiKey)
    if (userId) this.saveConfig({ ...config, userId })
    return userId
  }

  clearConfig(): void {
    // Removing the local settings does not reach a key held by the desktop, so that one is
    // overwritten with an empty value first.
    if (this.#sealedKey !== undefined) this.#saveKey("")
    localStore.remove(...Object.values(zoteroSettingKeys))
    this.cachedItems = undefined
  }

  async fetchUserIdFromApiKey(apiKey: string): Promise<string | undefined> {
    // Two kinds of failure throw with different texts: no answer at all is caught here, and an
    // answer with an error status is handled below.
    const answer = await fetch(`${this.baseUrl}/keys/${encodeURIComponent(apiKey)}`, {
      headers: { "Zotero-API-Version": "3" },
    }).catch(error => {
      const reason = readText(error, "message") ?? "network error"
      throw new Error(`Could not reach Zotero to verify the key (${reason}).`)
    })
    if (!answer.ok) {
      const status = `${answer.status} ${answer.statusText}`
      throw new Error(`Zotero rejected this API key (${status}). Verify it at ${zoteroKeySettings()}.`)
    }
    const userId = readField(await answer.json(), "userID")
    // Settings are kept as text, so a numeric id such as 12345 becomes "12345".
    return userId ? String(userId) : undefined
  }

  async fetchLibraryPage(
    start = 0,
    limit = zoteroPageSize,
    { q = "", onPause }: { readonly q?: string; readonly onPause?: () => void } = {},
  ): Promise<ZoteroPage> {
    // Without settings `#config` throws, which callers see as a rejected promise.
    return fetchZoteroItems(this.baseUrl, this.#config(), { start, limit, search: q, onPause })
  }

  /**
   * For a search that may come over all of a library; the page reads it bit by bit. Pages are taken whole, so that there may be a few more
   * items than `most`.
   */
  async fetchLibrary(most = 10_000, start = 0): Promise<readonly ZoteroItem[]> {
    this.#config()
    const items: ZoteroItem[] = []
    while (items.length < most) {
      // The offset grows by what has really arrived. With pages of 100 and a library of 250,
      // requests begin at 0, 100 and 200, and the third page ends the loop.
      const page = await this.fetchLibraryPage(start + items.length)
      items.push(...page.items)
      // Either sign ends the loop: the stated total is reached, or a page was not full. An empty
      // page counts as not full, so the loop cannot go on asking for nothing.
      if (items.length >= page.totalResults || page.items.length < zoteroPageSize) break
    }
    // A load from the beginning replaces the cache, a later part is added to it. A page that fails
    // throws before this line and leaves the cache as it was.
    this.cachedItems = start === 0 ? items : [...(this.cachedItems ?? []), ...items]
    return items
  }

  async fetchItem(key: string): Promise<ZoteroItem | undefined> {
    const config = this.getConfig()
    if (!config) return undefined
    const path = `${zoteroLibraryPath(config)}/items/${encodeURIComponent(key)}?format=json&include=data`
    const answer = await fetch(`${this.baseUrl}/${path}`, { headers: zoteroHeaders(config) })
    // An error status, such as that for an unknown key, gives undefined; a failed connection still
    // rejects.
    return answer.ok ? answer.json() : undefined
  }

  async testConnection(): Promise<boolean> {
    const config = this.getConfig()
    if (!config) return false
    const path = `${zoteroLibraryPath(config)}/items?limit=1&format=json`
    // False stands for missing settings or an error status. A network failure rejects, so callers
    // have to catch it.
    return (await fetch(`${this.baseUrl}/${path}`, { headers: zoteroHeaders(config) })).ok
  }

  zoteroItemToCitationItem({ key, data }: ZoteroItem): CitationItem {
    const text = (name: string) => readText(data, name)
    // An absent value gives an empty object to spread, so that the field is missing from the
    // result instead of being present as undefined. `field` is the name in Zotero's data where the
    // two differ, as for "doi" and "DOI".
    const optional = (name: string, field = name) => {
      const value = text(field)
      return value === undefined ? {} : { [name]: value }
    }
    return {
      key: text("key") ?? key,
      title: text("title") ?? "",
      creators: readList(data, "creators").map(creator => ({
        firstName: readText(creator, "firstName") ?? "",
        lastName: readText(creator, "lastName") ?? readText(creator, "name") ?? "",
        creatorType: readText(creator, "creatorType") ?? "author",
      })),
      date: text("date") ?? "",
      itemType: text("itemType") ?? "journalArticle",
      ...optional("doi", "DOI"),
      ...optional("url"),
      ...optional("abstractNote"),
      ...optional("publicationTitle"),
      ...optional("volume"),
      ...optional("issue"),
      ...optional("pages"),
      ...optional("publisher"),
      ...(data.tags && { tags: data.tags }),
    }
  }

  async getCitationMetadata(key: string): Promise<CitationItem | undefined> {
    // The key inside `data` goes before the outer one, as in `zoteroItemToCitationItem`. Only an
    // item that is not in the cache costs a request.
    const known = this.cachedItems?.find(item => (item.data.key ?? item.key) === key)
    const item = known ?? (await this.fetchItem(key))
    return item && this.zoteroItemToCitationItem(item)
  }

  /** A document of its own that states the citation. */
  formatCitationForOntology(item: CitationItem, format = "turtle"): string {
    // Any format other than "turtle" gets RDF/XML.
    return format === "turtle" ? turtleOf(item) : rdfXmlOf(item)
  }

  // For exports of references that may come: this and the next.
  convertToBibTeX(item: CitationItem): string {
    const year = yearIn(item.date) || "2025"
    const names = item.creators.map(({ firstName, lastName }) => `${lastName}, ${firstName}`)
    // Returns a list of one line or none, so that spreading it leaves no gap for a missing value.
    const field = (name: string, value: string | undefined) => (value ? [`  ${name} = {${value}},`] : [])
    return [
      `@${item.itemType === "journalArticle" ? "article" : "misc"}{${plainKey(item)}${year},`,
      `  title = {${item.title}},`,
      `  author = {${names.join(" and ") || "Unknown"}},`,
      `  year = {${year}},`,
      ...field("journal", item.publicationTitle),
      ...field("doi", item.doi),
      ...field("url", item.url),
      "}",
      "",
    ].join("\n")
  }

  /** An entry of `references` in a citation file. */
  convertToCFFReference(item: CitationItem): Readonly<Record<string, unknown>> {
    return {
      type: item.itemType === "journalArticle" ? "article" : "generic",
      title: item.title,
      authors: item.creators.map(({ firstName, lastName }) => ({
        "family-names": lastName,
        "given-names": firstName,
      })),
      year: Number(yearIn(item.date) || 2025),
      ...(item.doi && { doi: item.doi }),
      ...(item.url && { url: item.url }),
    }
  }

  escapeTurtle(text: string): string {
    return escapeTurtle(text)
  }

  escapeXml(text: string): string {
    return escapeXml(text)
  }

  #config(): ZoteroConfig {
    const config = this.getConfig()
    if (!config) throw new Error("Zotero not configured")
    return config
  }

  async #readSealedKey(): Promise<void> {
    // Without a desktop bridge, or when reading fails, `answer` is undefined and the key stays in
    // local storage. The failure is swallowed here so that `ready` does not reject because of it.
    const answer = await window.desktopBridge?.getZoteroKey?.().catch(() => undefined)
    if (!answer?.secure) return
    this.#sealedKey = answer.value
    const clear = localStore.get(zoteroSettingKeys.apiKey)
    // Moves a key left in local storage over to the desktop. `#sealedKey` has to be set before,
    // since `#saveKey` chooses the place by it; a key that is already sealed wins over the clear
    // one.
    if (clear) this.#saveKey(answer.value || clear)
  }

  #saveKey(apiKey: string): void {
    // Undefined means that no sealed storage was reported, so local storage is used. An empty
    // string is a sealed key without content and must not lead here, hence the strict comparison.
    if (this.#sealedKey === undefined) {
      localStore.set(zoteroSettingKeys.apiKey, apiKey)
      return
    }
    // The copy in memory changes at once, so `getConfig` sees the new key without waiting for the
    // desktop.
    this.#sealedKey = apiKey
    localStore.remove(zoteroSettingKeys.apiKey)
    void window.desktopBridge?.setZoteroKey?.(apiKey)
  }
}

/**
 * The constructor runs on import and begins to read the sealed key. The constants below do not
 * exist yet at that moment, so the constructor must not use them.
 */
export const zoteroService = new ZoteroService()

/**
 * Leaves only letters and digits for a BibTeX entry name: key "AB-12" with the year 2020 gives
 * "AB122020".
 */
const plainKey = ({ key }: CitationItem) => key.replace(/[^A-Za-z0-9]/g, "")

const authorsOf = ({ creators }: CitationItem) =>
  creators.map(({ firstName, lastName }) => `${firstName} ${lastName}`).join(", ") || "Unknown"

const documentPrefixes = ["rdf", "rdfs", "owl", "dc", "foaf", "prov", "xsd"] as const

function turtleOf(item: CitationItem): string {
  const { title, date, doi, url } = item
  const year = yearIn(date)
  // Each property line ends with ";" and the fixed comment line closes the statement with ".", so
  // any optional line between them can drop out. Escaping the title in the "###" line also keeps a
  // line break from ending that comment early.
  const lines = [
    ...documentPrefixes.map(prefix => `@prefix ${prefix}: <${citationJsonLdContext[prefix]}> .`),
    "",
    `###  Citation: ${escapeTurtle(title)}`,
    `<${citationIri(item.key)}> rdf:type owl:NamedIndividual ,`,
    "         prov:Entity ;",
    `    dc:title "${escapeTurtle(title)}" ;`,
    `    dc:creator "${escapeTurtle(authorsOf(item))}" ;`,
    year && `    dc:date "${year}"^^xsd:gYear ;`,
    doi && `    dc:identifier "doi:${escapeTurtle(doi)}" ;`,
    url && `    foaf:homepage <${escapeIri(url)}> ;`,
    '    rdfs:comment "Zotero citation" .',
  ]
  // Missing properties are falsy and vanish, but the blank line behind the prefixes has to stay.
  // The seven prefixes take indexes 0 to 6, which puts it at 7; a change to `documentPrefixes`
  // must change this number too.
  return lines.map((line, index) => (line || index === 7 ? `${line}\n` : "")).join("")
}

function rdfXmlOf(item: CitationItem): string {
  const { title, date, doi, url } = item
  const year = yearIn(date)
  const declarations = documentPrefixes.map(prefix => `xmlns:${prefix}="${citationJsonLdContext[prefix]}"`)
  // Optional elements are spread from lists here, so the blank line needs no special case. The
  // nine spaces set further namespace declarations under the first, behind `<rdf:RDF `.
  return [
    '<?xml version="1.0"?>',
    `<rdf:RDF ${declarations.join(`\n${" ".repeat(9)}`)}>`,
    "",
    `    <!-- Citation: ${escapeXmlComment(title)} -->`,
    `    <owl:NamedIndividual rdf:about="${citationIri(item.key)}">`,
    `        <rdf:type rdf:resource="${citationJsonLdContext.prov}Entity"/>`,
    `        <dc:title>${escapeXml(title)}</dc:title>`,
    `        <dc:creator>${escapeXml(authorsOf(item))}</dc:creator>`,
    ...(year ? [`        <dc:date rdf:datatype="${citationJsonLdContext.xsd}gYear">${year}</dc:date>`] : []),
    ...(doi ? [`        <dc:identifier>doi:${escapeXml(doi)}</dc:identifier>`] : []),
    ...(url ? [`        <foaf:homepage rdf:resource="${escapeXml(url)}"/>`] : []),
    "        <rdfs:comment>Zotero citation</rdfs:comment>",
    "    </owl:NamedIndividual>",
    "</rdf:RDF>",
  ].join("\n")
}
