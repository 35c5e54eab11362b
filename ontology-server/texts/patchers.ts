import type { OntologyFormat } from "../owl/formats.ts"
import { openFunctional } from "./functionalText.ts"
import { openJsonLd } from "./jsonLdText.ts"
import { openManchester } from "./ManchesterText.ts"
import { openObo } from "./OboText.ts"
import { openOwlXml } from "./owlXmlText.ts"
import { openRdfXml } from "./rdfXmlText.ts"
import type { TextPatcher } from "./TextBlock.ts"
import { openNTriples, openTurtle } from "./turtleText.ts"

/** The formats whose texts are changed piece by piece. */
export const patchers: Readonly<Partial<Record<OntologyFormat, TextPatcher>>> = {
  turtle: openTurtle,
  jsonld: openJsonLd,
  rdfxml: openRdfXml,
  functional: openFunctional,
  owlxml: openOwlXml,
  obo: openObo,
  manchester: openManchester,
  ntriples: openNTriples,
}
