import { expect, test } from "vitest"
import { serverWith } from "../testServer.ts"

const menu = `
Prefix(:=<http://x.org/pizza#>) Prefix(owl:=<http://www.w3.org/2002/07/owl#>)
Ontology(<http://x.org/pizza> Declaration(Class(<http://x.org/[odd]>)) SubClassOf(:Napoli :Pizza) SubClassOf(:Hawaii :Pizza))`

const prefixes = "PREFIX : <http://x.org/pizza#> PREFIX rdfs: <http://www.w3.org/2000/01/rdf-schema#>"

test("a query sees the latest edit, and cannot change anything", async () => {
  const { ask } = await serverWith(menu)
  const query = async (text: string) => {
    const { status, body } = await ask("POST", "/api/ontology/{pid}/sparql", { query: `${prefixes} ${text}` })
    return status === 200 ? body : status
  }
  const pizza = (name: string) => ({ pizza: { type: "uri", value: `http://x.org/pizza#${name}` } })
  expect(await query("SELECT ?pizza ?none { ?pizza rdfs:subClassOf :Pizza } ORDER BY ?pizza")).toMatchObject({
    kind: "table",
    columns: ["pizza", "none"],
    rows: [pizza("Hawaii"), pizza("Napoli")],
    truncated: false,
  })
  const diavola = {
    type: "createClass",
    iri: "http://x.org/pizza#Diavola",
    parent: "http://x.org/pizza#Pizza",
  }
  await ask("POST", "/api/ontology/mutations/{pid}", { ops: [diavola] })
  expect(await query("ASK { :Diavola rdfs:subClassOf :Pizza } # describe")).toMatchObject({ value: true })
  expect(await query("CONSTRUCT { ?x a :Dish } { ?x rdfs:subClassOf :Pizza }")).toMatchObject({
    kind: "graph",
    text: expect.stringContaining("Diavola"),
  })
  // All of these rows would fill the memory.
  const everything = Array.from("abcdef", letter => `?${letter}1 ?${letter}2 ?${letter}3`).join(" . ")
  expect(await query(`SELECT * { ${everything} }`)).toMatchObject({ truncated: true })
  expect(await query("DELETE WHERE { ?a ?b ?c }")).toBe(400)
  expect(await query("SELECT * { SERVICE <http://127.0.0.1:9/> { ?a ?b ?c } }")).toBe(400)

  // What is too much for the store spoils nobody's next query.
  expect(await query(`SELECT * ${"{".repeat(9000)} ?a ?b ?c ${"}".repeat(9000)}`)).toBe(400)
  expect(await query("ASK { :Diavola ?b ?c }")).toMatchObject({ value: true })
})

test("nobody waits for the long query of somebody else", async () => {
  const { ask } = await serverWith(menu)
  const query = (text: string) => ask("POST", "/api/ontology/{pid}/sparql", { query: text })
  const everything = Array.from("abcdefgh", letter => `?${letter}1 ?${letter}2 ?${letter}3`).join(" . ")
  void query(`SELECT (COUNT(*) AS ?all) { ${everything} }`).catch(() => undefined)
  expect((await query("ASK { ?a ?b ?c }")).body).toMatchObject({ value: true })
})
