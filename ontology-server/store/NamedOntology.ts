import { isNothing, makeChanges, opposite } from "../changes/makeChanges.ts"
import { EntityIndex } from "../indexes/EntityIndex.ts"
import { EntityNames } from "../indexes/EntityNames.ts"
import { headerChanges, OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { AxiomChanges, Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"

/**
 * Told of every change of the axioms right after it was made, before anybody else runs; of a very large one only what is
 * about the ontology itself.
 */
export type ChangeListener = (changes: AxiomChanges) => void

/** An ontology that another one imports, directly or not. */
export interface LoadedImport {
  readonly iri: Iri
  readonly ontology: Ontology
}

/** An ontology with what is asked of it again and again, which follows each change: what the records of entities are made from. */
export class NamedOntology {
  readonly ontology: Ontology
  #imports: readonly LoadedImport[]
  #names: EntityNames | undefined
  readonly #listeners = new Set<ChangeListener>()

  constructor(ontology: Ontology, imports: readonly LoadedImport[] = []) {
    this.ontology = ontology
    this.#imports = imports
  }

  /** Labels, kinds and the class tree, without imports. */
  get entities(): EntityIndex {
    return EntityIndex.of(this.ontology)
  }

  /** How people name the entities of this ontology and its imports. */
  get names(): EntityNames {
    this.#names ??= new EntityNames(
      this.ontology,
      this.#imports.map(({ ontology }) => ontology),
    )
    return this.#names
  }

  /** What could be loaded of the ontologies that this one imports. */
  get imports(): readonly LoadedImport[] {
    return this.#imports
  }

  set imports(imports: readonly LoadedImport[]) {
    this.#imports = imports
    this.#names = undefined
    this.#lendLabels()
  }

  #lendLabels(): void {
    this.entities.lendLabels(this.#imports.map(({ ontology }) => EntityIndex.of(ontology)))
  }

  onChange(listener: ChangeListener): () => void {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /** Takes over all that a copy says; it gets in return what was said here. `changes` lead from one to the other. */
  protected exchange(copy: Ontology, changes: Int32Array): void {
    this.entities.exchange(EntityIndex.of(copy))
    OntologyHeader.of(this).exchange(OntologyHeader.of({ ontology: copy }))
    this.ontology.exchange(copy, changes)
    this.#lendLabels()
    this.#tellOthers(headerChanges(this.ontology, changes))
  }

  protected apply(changes: AxiomChanges): AxiomChanges {
    const made = makeChanges(this.ontology, changes)
    if (isNothing(made)) return made
    this.entities.follow(made)
    OntologyHeader.of(this).follow(made)
    this.#tellOthers(made)
    return made
  }

  protected takeBack(made: readonly AxiomChanges[]): void {
    for (const changes of made.toReversed()) this.apply(opposite(changes))
  }

  #tellOthers(changes: AxiomChanges): void {
    if ([...changes.added, ...changes.removed].some(({ type }) => type === "Prefix")) this.#names = undefined
    for (const listener of this.#listeners) listener(changes)
  }
}
