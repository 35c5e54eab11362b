/*
 * Fetches a file over HTTP or HTTPS into memory, within one time limit and a size limit, and
 * refuses private addresses unless the rules allow them. `download` follows redirects, and each
 * hop goes through `request` anew, so its protocol and address are checked again. A literal
 * address is checked there before connecting, a name by `publicLookup` while the connection is
 * made. `readAll` then collects the body of a 200 answer.
 */
import { lookup as systemLookup } from "node:dns"
import * as http from "node:http"
import * as https from "node:https"
import { BlockList, isIP, type LookupFunction } from "node:net"
import { Refusal } from "../Refusal.ts"
import { timeLimit } from "../timeLimit.ts"

interface DownloadRules {
  readonly accept: string
  readonly sizeLimit: number
  /** In milliseconds, for everything. */
  readonly timeout: number
  /** Whether addresses of this machine and its own network are allowed. */
  readonly privateAddresses: boolean
  /** Breaks it off. */
  readonly stopped?: AbortSignal
}

const privateNetworks = new BlockList()
for (const network of [
  "0.0.0.0/8 10.0.0.0/8 100.64.0.0/10 127.0.0.0/8 169.254.0.0/16 172.16.0.0/12 192.0.0.0/24",
  "192.168.0.0/16 198.18.0.0/15 224.0.0.0/4 240.0.0.0/4",
].flatMap(line => line.split(" "))) {
  const [address = "", prefix] = network.split("/")
  privateNetworks.addSubnet(address, Number(prefix), "ipv4")
}
for (const network of ["::/127", "fc00::/7", "fe80::/10", "ff00::/8", "64:ff9b::/96"]) {
  const [address = "", prefix] = network.split("/")
  privateNetworks.addSubnet(address, Number(prefix), "ipv6")
}

export function isPrivateAddress(address: string): boolean {
  return privateNetworks.check(address, isIP(address) === 6 ? "ipv6" : "ipv4")
}

/** Gets a file from the web, over a few redirects. Refusals are `Refusal`s with a reason for the user. */
export async function download(address: string, rules: DownloadRules): Promise<Buffer> {
  const timeout = timeLimit(rules.timeout)
  const signal = rules.stopped ? AbortSignal.any([timeout, rules.stopped]) : timeout
  let url = new URL(address)
  // Counts requests from 0 to 5: five redirects are followed, a sixth ends in the refusal after
  // the loop.
  for (let redirects = 0; redirects <= 5; redirects++) {
    const answer = await request(url, rules, signal)
    const { statusCode = 0, headers } = answer
    if (statusCode >= 300 && statusCode < 400 && headers.location) {
      answer.resume()
      url = new URL(headers.location, url)
      continue
    }
    if (statusCode !== 200) {
      answer.resume()
      throw new Refusal("invalid", `The address answers with status ${statusCode}.`)
    }
    return readAll(answer, rules.sizeLimit)
  }
  throw new Refusal("invalid", "The address leads from one redirect to the next.")
}

function request(url: URL, rules: DownloadRules, signal: AbortSignal): Promise<http.IncomingMessage> {
  // `hostname` keeps the brackets around an IPv6 address; with them `isIP` would answer 0 and the
  // address check would be skipped.
  const host = url.hostname.replace(/^\[|\]$/g, "")
  if (url.protocol !== "http:" && url.protocol !== "https:")
    throw new Refusal("invalid", "Only web addresses can be loaded.")
  // Names are checked when they are looked up, so that none can lead elsewhere afterwards.
  if (!rules.privateAddresses && isIP(host) && isPrivateAddress(host)) throw privateRefusal()
  const { get } = url.protocol === "http:" ? http : https
  return new Promise((resolve, reject) => {
    get(
      url,
      {
        signal,
        headers: { Accept: rules.accept, "Accept-Encoding": "identity" },
        ...(!rules.privateAddresses && { lookup: publicLookup }),
      },
      resolve,
    ).on("error", error => {
      if (error instanceof Refusal) reject(error)
      else if (signal.aborted) reject(new Refusal("invalid", "The address takes too long to answer."))
      else reject(new Refusal("invalid", "The address cannot be reached."))
    })
  })
}

const publicLookup: LookupFunction = (host, options, done) => {
  systemLookup(host, { ...options, all: true }, (error, addresses) => {
    if (error) return done(error, [])
    const allowed = addresses.filter(({ address }) => !isPrivateAddress(address))
    const [first] = allowed
    if (!first) return done(privateRefusal(), [])
    // The caller's own `all` decides whether it expects a list or a single address with its
    // family.
    if (options.all) done(null, allowed)
    else done(null, first.address, first.family)
  })
}

function privateRefusal(): Refusal {
  return new Refusal("invalid", "The address belongs to a private network.")
}

async function readAll(answer: http.IncomingMessage, sizeLimit: number): Promise<Buffer> {
  const tooLarge = new Refusal("tooLarge", `The file is larger than ${sizeLimit / 1024 / 1024} MB.`)
  // Without a stated length this compares NaN, which is never greater, so the bytes are counted
  // below as well.
  if (Number(answer.headers["content-length"]) > sizeLimit) {
    answer.destroy()
    throw tooLarge
  }
  const chunks: Buffer[] = []
  let size = 0
  try {
    for await (const chunk of answer) {
      size += chunk.length
      // Throwing out of the loop also destroys the stream, so the rest is not loaded. Exactly
      // `sizeLimit` bytes still pass.
      if (size > sizeLimit) throw tooLarge
      chunks.push(chunk)
    }
  } catch (error) {
    if (error === tooLarge) throw error
    throw new Refusal("invalid", "The connection broke off before the file was complete.")
  }
  return Buffer.concat(chunks)
}
