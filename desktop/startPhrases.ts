/** What a start says of its progress. The splash knows the steps by these phrases. */
export const startPhrases = {
  checkingJava: "Checking Java runtime",
  withoutBackend: "Dev mode",
  startingDatabase: "Starting PostgreSQL",
  databaseReady: "PostgreSQL ready on port",
  startingBackend: "Starting Desktop service",
  backendStillStarting: "[Desktop] Still starting",
  backendReady: "Desktop service ready on port",
  proxyReady: "Routing proxy ready on port",
} as const

/** Lines of the ontology server's own log that tell how far its start is. */
export const backendMilestones = [
  "Bootstrapping Spring Data",
  "Tomcat initialized",
  "Root WebApplicationContext",
] as const
