/*
 * Runs `compareWork` over a table: a row holds a citation and a registry record, and one test body
 * checks the verdict, the message and the title to show. Nothing is fetched, since the comparison
 * works on plain values. A row without a `differing` entry expects the work to count as the cited
 * one; a row without `shown` leaves the resolved title unchecked.
 */
import { expect, test } from "vitest"
import { compareWork } from "./validateDoi.ts"

/**
 * Builds the nesting that the comparison reads: `dated(2019, 11)` gives `{ "date-parts": [[2019,
 * 11]] }`. Just the first number is looked at, so the month has no influence on the verdict.
 */
const dated = (year: number, month = 1) => ({ "date-parts": [[year, month]] })

/** The cited title, journal and year; the registered work; what differs, and the title as it is shown. */
test.each<[string, string, string, object, differing?: string, shown?: string]>([
  [
    "The genome sequence of Drosophila melanogaster",
    "Science",
    "2000",
    {
      title: "The Genome Sequence of <i>Drosophila melanogaster</i>",
      "container-title": "Science",
      issued: dated(2000),
    },
    undefined,
    "The Genome Sequence of Drosophila melanogaster",
  ],
  [
    "Phenotypes of <i>Caenorhabditis elegans</i> mutants",
    "",
    "2011",
    { title: "Phenotypes of Caenorhabditis elegans mutants", issued: dated(2011) },
  ],
  [
    "Food & Function in Wine",
    "Food & Function",
    "2015",
    {
      title: "Food &amp; Function in Wine",
      "container-title": "Food &amp; Function",
      issued: dated(2015),
    },
    undefined,
    "Food & Function in Wine",
  ],
  [
    "Sugar & yeast",
    "",
    "2015",
    { title: "Sugar &amp;amp; yeast", issued: dated(2015) },
    undefined,
    "Sugar & yeast",
  ],
  [
    "CO2 uptake of grapes",
    "",
    "2018",
    { title: "CO&lt;sub&gt;2&lt;/sub&gt; uptake of grapes", issued: dated(2018) },
    undefined,
    "CO2 uptake of grapes",
  ],
  ["Measuring H₂O in must", "", "2018", { title: "Measuring H<sub>2</sub>O in must", issued: dated(2018) }],
  [
    "The ontology of grapes: a review",
    "",
    "1999",
    { title: "The ontology of grapes &#8211; a review", issued: dated(1999) },
    undefined,
    "The ontology of grapes – a review",
  ],
  [
    "Bounds for α in fermentation",
    "",
    "2020",
    {
      title:
        'Bounds for <mml:math xmlns:mml="http://www.w3.org/1998/Math/MathML"><mml:mi>α</mml:mi></mml:math> in fermentation',
      issued: dated(2020),
    },
    undefined,
    "Bounds for α in fermentation",
  ],
  ["Der Café-Begriff", "", "2001", { title: "Der Cafe\u0301-Begriff", issued: dated(2001) }],
  ["A method for p < 0.05", "", "2002", { title: "A method for p &lt; 0.05", issued: dated(2002) }],
  // Years: online first, then in print.
  [
    "Beer",
    "",
    "2020",
    { title: "Beer", issued: dated(2019), "published-online": dated(2019), "published-print": dated(2020) },
  ],
  [
    "Beer",
    "",
    "2019",
    {
      title: "Beer",
      issued: dated(2020),
      "published-online": dated(2019, 11),
      "published-print": dated(2020),
    },
  ],
  ["Beer", "", "2018", { title: "Beer", issued: dated(2020), "published-print": dated(2019) }, "year"],
  ["Beer", "", "2018", { title: "Beer", issued: { "date-parts": [[null]] } }],
  // Journals.
  [
    "On hops",
    "J. Biol. Chem.",
    "2005",
    { title: "On hops", "container-title": "Journal of Biological Chemistry", issued: dated(2005) },
  ],
  [
    "On hops",
    "PNAS",
    "",
    { title: "On hops", "container-title": ["Proceedings of the National Academy of Sciences"] },
  ],
  [
    "On hops",
    "PNAS",
    "2005",
    { title: "On hops", "container-title": "Nature", issued: dated(2006) },
    "year and publication",
  ],
  ["", "PNAS", "2005", { title: "On hops", "container-title": "Nature", issued: dated(2005) }, "publication"],
  [
    "On malt",
    "Nature",
    "2005",
    { title: "On hops", "container-title": "Nature", issued: dated(2005) },
    "title",
  ],
  [
    "Hops",
    "",
    "2005",
    { title: ["Hops: a history"], "container-title": [], issued: dated(2005) },
    undefined,
    "Hops: a history",
  ],
])("“%s” in “%s”, %s", (title, publicationTitle, year, work, differing, shown) => {
  // For “Beer” cited as 2018, with 2020 issued and 2019 in print, the candidate years are "2020"
  // and "2019"; neither is "2018", so “year” differs.
  const result = compareWork({ title, publicationTitle, year }, work)
  expect(result.relevant).toBe(differing === undefined)
  // The order of the words counts too: a journal that differs goes in at index 1, so after “year”
  // it reads “year and publication”, and with nothing else differing it stands alone.
  if (differing) expect(result.error).toBe(`This DOI is registered for a work with another ${differing}.`)
  // This is the registered title with markup and entities resolved but its case and punctuation
  // kept, not the reduced form used for comparing. “CO&lt;sub&gt;2” takes two rounds: the first
  // yields a real tag, the second removes it.
  if (shown) expect(result.resolvedTitle).toBe(shown)
})
