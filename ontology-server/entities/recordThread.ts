/*
 * Makes one large record in a worker thread: it rebuilds the ontologies, the first being the main
 * one and the others its imports, unpacks the conclusions and posts the answer as JSON in bytes.
 */
import { parentPort, workerData } from "node:worker_threads"
import { JsonText } from "../JsonText.ts"
import { Ontology } from "../owl/Ontology.ts"
import { unpackConclusions } from "../reasoning/packConclusions.ts"
import { NamedOntology } from "../store/NamedOntology.ts"
import { largeRecords, type RecordTask } from "./largeRecords.ts"

const { record, reasonerType, ontologies, conclusions, ...reasoned }: RecordTask = workerData
const [own, ...imports] = ontologies.map(({ iri, packed }) => ({ iri, ontology: new Ontology(packed) }))
const answer = await largeRecords[record](new NamedOntology(own!.ontology, imports), reasonerType, {
  ...reasoned,
  conclusions: unpackConclusions(conclusions),
})
const { pieces } = await JsonText.of(answer)
// Small buffers are pieces of a pool that others use too.
const whole = pieces.map(piece => new Uint8Array(piece))
// The second argument hands the buffers over instead of copying them, after which this thread can
// no longer read them.
parentPort?.postMessage(
  whole,
  whole.map(piece => piece.buffer),
)
