import { useEffect, useState } from "react"
import type { NewIri } from "../../protocol/routes/edits.ts"
import { checkNewIri, type Naming } from "../ontology/newEntityName.ts"

/** What the ontology says to the IRI that a form has come to; undefined until it has answered. */
export function useNewIri(
  { copy, kind }: Pick<Naming, "copy" | "kind">,
  iri: string,
  name = iri,
): NewIri | undefined {
  const [answer, setAnswer] = useState<{ readonly to: string; readonly said: NewIri }>()
  const question = JSON.stringify([iri, name])
  useEffect(() => {
    const request = new AbortController()
    checkNewIri({ copy, kind }, iri, name, request.signal).then(
      said => !request.signal.aborted && setAnswer({ to: question, said }),
      // Whoever creates the entity is told.
      () => undefined,
    )
    return () => request.abort()
  }, [copy, kind, iri, name, question])
  return answer?.to === question ? answer.said : undefined
}
