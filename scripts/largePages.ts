/**
 * Environment for the ontology server: a large ontology asks for much memory at once, and in large pages that comes
 * several times quicker. Other systems than Linux take no notice.
 */
export const largePages = { GLIBC_TUNABLES: "glibc.malloc.hugetlb=1" }
