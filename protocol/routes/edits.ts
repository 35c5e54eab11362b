import type { EntityWord } from "../entities.ts"
import type { MutationBatch } from "../mutations.ts"
import type { Edited } from "./answers.ts"

export interface EditRoutes {
  "POST /api/ontology/mutations/{pid}": { body: MutationBatch; answer: Edited }
  "POST /api/ontology/entity/{pid}/rename": {
    /** A new label comes with the same step. */
    body: { oldIri: string; newIri: string; label?: string | undefined }
    answer: Edited
  }
  "PUT /api/ontology/{pid}/relation": { body: RelationEdit & Editor; answer: Edited }
  "POST /api/ontology/{pid}/expression/parse": { body: { expression: string }; answer: ExpressionParseResult }
  /** Takes the text up to the cursor. */
  "POST /api/ontology/{pid}/expression/complete": {
    body: { expression: string }
    answer: { offers: readonly ExpressionOffer[] }
  }
  /** What the name of one entity can become, and which entity it is already. */
  "POST /api/ontology/{pid}/expression/name": { body: { name: string; type: EntityWord }; answer: ReadName }
  /** The IRI that a new entity gets: `iri` follows from the name, or was typed where there is no name. */
  "POST /api/ontology/{pid}/new-iri": {
    body: { iri: string; name?: string | undefined; type: EntityWord }
    answer: NewIri
  }
  "POST /api/ontology/{pid}/expression/add-class-axiom": {
    body: { classIri: string; axiomType: ClassAxiomKind; expression: string }
    answer: Edited
  }
  "POST /api/ontology/{pid}/expression/add-property-axiom": { body: PropertyExpression; answer: Edited }
  "POST /api/ontology/{pid}/expression/delete-property-axiom": { body: PropertyExpression; answer: Edited }
  /** A class that is defined by an expression. */
  "POST /api/ontology/{pid}/dl/add": {
    /** Without an IRI and a label the class gets those that follow from its name. */
    body: Editor & { className: string; expression: string; userEmail?: string; iri?: string; label?: string }
    answer: Edited
  }
}

/** Who edits, as some callers say it; the server goes by the session. */
interface Editor {
  readonly userId?: string
  readonly username?: string
}

/** The relations of a property that can be changed in place. */
export type PropertyRelation = "subProperty" | "inverse" | "disjoint" | "equivalent" | "domain" | "range"

/** One relation of a property and what shall stand in its place. */
export interface RelationEdit {
  readonly entityIri: string
  readonly relationshipType: PropertyRelation
  readonly oldTargetIri: string
  readonly targetIri: string
}

export type ClassAxiomKind = "SubClassOf" | "EquivalentTo" | "DisjointWith"

interface PropertyExpression {
  readonly propertyIri: string
  readonly relationType: "Domain" | "Range"
  readonly expression: string
  readonly isDataProperty?: boolean
}

/** A word or a name with which an unfinished expression can go on. */
export interface ExpressionOffer {
  /** Where the text begins that it takes the place of. */
  readonly start: number
  /** As it stands in an expression, where it names this entity and no other. */
  readonly text: string
  readonly label: string
  /** Of an entity. */
  readonly iri?: string
  readonly type?: EntityWord | undefined
  /** The label that was typed, when the entity is shown by another one. */
  readonly otherLabel?: string | undefined
}

export interface ReadName {
  readonly offers: readonly ExpressionOffer[]
  /** Of the entity that is called so. */
  readonly iri?: string | undefined
  /** Several entities are called so. */
  readonly isShared?: true
  /** Something of another kind has this name and the IRI that a new entity would get. */
  readonly otherType?: EntityWord
}

export interface NewIri {
  /** With a number where something else has the one that was asked for. */
  readonly iri: string
  /** By an entity of the same name, or by any where the IRI was typed. */
  readonly isTaken: boolean
  /** What its user has to know of files with such a name. */
  readonly advice?: string | undefined
}

export type ExpressionParseResult =
  | {
      readonly success: true
      /** The expression as the server writes it. */
      readonly manchester: string
      readonly type: string
      readonly isAnonymous: boolean
      /** Of the class, when the text is only the name of one. */
      readonly iri?: string
    }
  | {
      readonly success: false
      /** Why the expression is not valid. */
      readonly error: string
      /** Where that shows, in signs from its beginning. */
      readonly position?: number
    }
