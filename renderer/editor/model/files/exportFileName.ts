/** "my.ontology.owl" as Turtle is "my.ontology.ttl". */
export function exportFileName(fileName: string, extension: string): string {
  return `${fileName.replace(/\.[^./]+$/, "")}.${extension}`
}
