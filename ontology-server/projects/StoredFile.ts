/** An ontology's file as it lies on disk. */
export interface StoredFile {
  /** `{projectId}--{fileId}`, or a plain id for an ontology without a project. */
  readonly ontologyId: string
  readonly projectId: string
  readonly fileId: string
  /** Everything kept about this ontology lies in here and goes with it: the file, its change log, indexes. */
  readonly folder: string
  /** The file's bytes: as received, or as the last save wrote them. */
  readonly path: string
  /** What the user calls the file, with its ending. */
  readonly name: string
}
