/*
 * Takes conclusions apart into packed data for another thread and builds them up again there.
 * Taxonomies and individuals need this because copying between threads does not keep the methods
 * of a class.
 */
import { Individuals } from "./Individuals.ts"
import type { Conclusions, PackedConclusions } from "./ReasoningEngine.ts"
import { Taxonomy } from "./Taxonomy.ts"

/** Conclusions for another thread; most of the memory is shared. */
export function packConclusions(conclusions: Conclusions): PackedConclusions {
  return {
    isConsistent: conclusions.isConsistent,
    classes: conclusions.classes.packed,
    objectProperties: conclusions.objectProperties.packed,
    dataProperties: conclusions.dataProperties.packed,
    individuals: conclusions.individuals.packed,
    outside: conclusions.outside,
    ignored: conclusions.ignored,
  }
}

/**
 * Mirrors the packing field by field: whatever is added to one has to be added to the other.
 */
export function unpackConclusions(packed: PackedConclusions): Conclusions {
  return {
    isConsistent: packed.isConsistent,
    classes: new Taxonomy(packed.classes),
    objectProperties: new Taxonomy(packed.objectProperties),
    dataProperties: new Taxonomy(packed.dataProperties),
    individuals: new Individuals(packed.individuals),
    outside: packed.outside,
    ignored: packed.ignored,
  }
}
