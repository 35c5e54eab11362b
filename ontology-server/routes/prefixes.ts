/*
 * Lists, adds, changes and deletes the prefix declarations in the header of an open ontology. The
 * writing handlers work out which Prefix statements go and which come, and hand both to
 * `commitHeader` as one change. Conflicts are judged against the same merged list that the reading
 * route answers with, so a standard prefix counts as taken even when the ontology does not declare
 * it.
 */
import type { Router } from "../http/Router.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import { isAbsoluteIri } from "../owl/isAbsoluteIri.ts"
import { Prefixes } from "../owl/Prefixes.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { commitHeader } from "./commitHeader.ts"
import { whenOpen } from "./whenOpen.ts"

/** The short names of namespaces. */
export function prefixRoutes(router: Router, services: Services): void {
  router.on("GET /api/ontology/metadata/{pid}/prefixes", async ({ params }) => ({
    data: prefixList(await whenOpen(services, params.pid)),
  }))

  router.on("POST /api/ontology/metadata/{pid}/prefixes", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const prefix = withoutColon(body.text("prefix"))
    const namespace = body.text("iri").trim()
    // Absent and empty differ: the empty string is the default prefix “:”, while undefined equals
    // no declared prefix and so makes the request an addition.
    const oldPrefix = body.has("oldPrefix") ? withoutColon(body.text("oldPrefix")) : undefined
    // What every format can write; anything else would make the saved file unreadable.
    if (!/^([a-z][\w-]*)?$/i.test(prefix))
      throw new Refusal(
        "invalid",
        "A prefix begins with a letter (A to Z) and has only letters, digits, “_” and “-”.",
      )
    if (!isAbsoluteIri(namespace)) throw new Refusal("invalid", "The namespace must be an absolute IRI.")
    const known = prefixList(open)
    const taken = known.find(entry => entry.prefix === prefix)
    // Sending a known pair again is no conflict, nor is giving a prefix a new namespace when
    // `oldPrefix` names that same prefix.
    if (taken && taken.namespace !== namespace && prefix !== oldPrefix)
      throw new Refusal("conflict", `The prefix “${prefix}:” stands for ${taken.namespace} already.`)
    const declared = OntologyHeader.of(open).statements("Prefix")
    const removed = declared.filter(old => old.prefix === oldPrefix)
    // False if exactly this pair is declared. The statement is still added whenever something is
    // removed: with prefix and `oldPrefix` both “ex” and the namespace unchanged, the declaration
    // is among the removed ones and would otherwise be lost.
    const isNew = !declared.some(old => old.prefix === prefix && old.namespace === namespace)
    return commitHeader(
      open,
      user,
      { added: isNew || removed.length > 0 ? [{ type: "Prefix", prefix, namespace }] : [], removed },
      `${removed.length > 0 ? "Change" : "Add"} prefix ${prefix}:`,
      removed.length > 0 ? "updatePrefix" : "addPrefix",
      { prefix, value: namespace, ...(removed[0] && { oldPrefix, oldValue: removed[0].namespace }) },
    )
  })

  router.on("DELETE /api/ontology/metadata/{pid}/prefixes", async ({ params, query, user }) => {
    const open = await whenOpen(services, params.pid)
    const prefix = withoutColon(query.text("prefix", ""))
    // Only declared prefixes can be found here. For a standard one that is not declared `removed`
    // stays empty and the recorded value is undefined.
    const removed = OntologyHeader.of(open)
      .statements("Prefix")
      .filter(old => old.prefix === prefix)
    return commitHeader(open, user, { added: [], removed }, `Delete prefix ${prefix}:`, "deletePrefix", {
      prefix,
      value: removed[0]?.namespace,
    })
  })
}

/** The declared ones, then the standard ones that are understood anyway. */
export function prefixList(open: OpenOntology): { prefix: string; namespace: string }[] {
  const declared = OntologyHeader.of(open)
    .statements("Prefix")
    .map(({ prefix, namespace }) => ({ prefix, namespace }))
  // A declaration hides the standard prefix of the same name, so no prefix is listed with a
  // standard meaning that the ontology has replaced.
  const standard = new Prefixes()
    .entries()
    .filter(([prefix]) => !declared.some(entry => entry.prefix === prefix))
    .map(([prefix, namespace]) => ({ prefix, namespace }))
  return [...declared, ...standard]
}

function withoutColon(prefix: string): string {
  // Trims first, or the colon in “ex: ” would not be at the end. One colon goes: “ex:” gives “ex”,
  // “:” gives the empty prefix, and “a::” gives “a:”, which the pattern for new prefixes refuses.
  return prefix.trim().replace(/:$/, "")
}
