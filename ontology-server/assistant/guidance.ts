/** How the application works, for models that are unsure; by topic. */
export const guidance: Readonly<Record<string, string>> = {
  delete:
    "To delete an entity, remove its own statements and every statement that names it, in one group: read its references first. A group that leaves a name behind is refused. People can also delete an entity in the tree, which removes all of that at once.",
  drafts:
    "In a team people may work in a private draft. What they apply there is seen by nobody else until they publish the draft or raise a pull request. Whoever may not edit the shared ontology can still propose changes in a draft.",
  rename:
    "Use propose_rename for a new identifier: it changes every statement that names the entity. To change only what people read, edit the rdfs:label instead.",
  swrl: "SWRL rules and fuzzy logic need plugins that this project does not have. Say so, and offer what class expressions or SPARQL can do instead.",
  consistency:
    "check_consistency tells whether the ontology contradicts itself, explain_inconsistency why. A proposal that would make a consistent ontology inconsistent is refused.",
}
