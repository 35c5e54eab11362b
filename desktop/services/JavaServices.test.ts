/*
 * Pins down the exact command line and environment of the ontology server and the rule service,
 * then has a real Java runtime judge the switches. The first two tests only compare values and
 * start nothing. All three build on the same settings; the last one puts a real program and real
 * common switches in place of the made-up ones.
 */
import { spawnSync } from "node:child_process"
import { mkdirSync, mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { delimiter, join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { check } from "../scripts/detect-java.ts"
import { backendPlaces } from "./BackendPlaces.ts"
import { type JavaSettings, ontologyServer, ruleService, serviceCommandLine } from "./JavaServices.ts"
import { computeBudget, GB, jvmSafetyFlags } from "./ResourcePolicy.ts"
import { tripleStoreLaunch } from "./TripleStore.ts"

/**
 * The prefix has a space in it, so the paths built from this folder show that spaces survive in
 * the arguments.
 */
const userData = mkdtempSync(join(tmpdir(), "user data "))
afterAll(() => rmSync(userData, { recursive: true }))

const places = backendPlaces(userData, "/app/backend")
/**
 * Each port is a different digit, so an address in the expected lists tells which service it
 * means: 2 is Fuseki, 3 the desktop server, 5 the proxy. The budget is worked out for a fixed 16
 * GB, not for the machine at hand, which keeps the expected heap of 4416 MB the same everywhere.
 */
const settings: JavaSettings = {
  places,
  ports: { postgres: 1, fuseki: 2, desktop: 3, swrl: 4, proxy: 5 },
  secrets: { jwtSecret: "signing key", adminPassword: "administrator", dbPassword: "database" },
  launchKey: "launch key",
  allowedOrigins: ["app://kelvarin", "http://page"],
  budget: computeBudget(16 * GB),
  java: "java",
  commonSwitches: ["-XX:common"],
}

test("the ontology server's command line and environment", () => {
  const service = ontologyServer(settings)
  // Order counts in this comparison. Java takes what stands before -jar as its own switches and
  // hands what follows the jar to the application. The rule service is addressed through the
  // proxy's port 5, not its own port 4.
  expect(serviceCommandLine(service, settings, service.jar)).toEqual([
    "-Xmx4416m",
    "-XX:+UseG1GC",
    "-XX:MaxGCPauseMillis=200",
    "-XX:common",
    `-DLOG_DIR=${userData}/logs`,
    "-Dloader.path=/app/backend/lib",
    "-jar",
    "/app/backend/jars/quendle.jar",
    "--server.port=3",
    "--server.address=127.0.0.1",
    "--spring.profiles.active=desktop",
    "--kelvarin.fuseki.queryEndpoint=http://127.0.0.1:2/kelvarin/query",
    "--kelvarin.fuseki.updateEndpoint=http://127.0.0.1:2/kelvarin/update",
    "--kelvarin.fuseki.gspEndpoint=http://127.0.0.1:2/kelvarin/data",
    "--sparql.endpointUrl=http://127.0.0.1:2/kelvarin/query",
    "--sparql.updateEndpointUrl=http://127.0.0.1:2/kelvarin/update",
    "--sparql.endpoint-url=http://127.0.0.1:2/kelvarin/query",
    `--kelvarin.data.dir=${userData}/data/ontologies`,
    "--app.auth-service-url=http://127.0.0.1:3",
    "--auth.service.url=http://127.0.0.1:3",
    "--ontology.editor.url=http://127.0.0.1:3",
    "--kelvarin.swrl.service.url=http://127.0.0.1:5",
    "--app.base-url=http://127.0.0.1:3",
    "--spring.main.allow-bean-definition-overriding=true",
    "--spring.main.allow-circular-references=true",
    "--kelvarin.desktop.mode=true",
    "--kelvarin.desktop.owlapi-first=true",
    "--kelvarin.desktop.plugins.bundled-dir=/app/backend/plugin-bundles",
    "--app.email.enabled=false",
    "--openproject.enabled=false",
    "--spring.mail.host=localhost",
    "--management.health.mail.enabled=false",
    "--openproject.api.key=noop",
  ])
  // The signing key and both passwords are passed here, and the exact list above leaves no room
  // for them on the command line.
  expect(service.environment).toEqual({
    JAVA_TOOL_OPTIONS: "-Dfile.encoding=UTF-8",
    JAVA_OPTS: "",
    _JAVA_OPTIONS: "",
    KELVARIN_DESKTOP_LAUNCH_KEY: "launch key",
    KELVARIN_ALLOWED_ORIGINS: "app://kelvarin,http://page",
    JWT_SECRET: "signing key",
    APP_ADMIN_PASSWORD: "administrator",
    KELVARIN_DB_URL: "jdbc:postgresql://127.0.0.1:1/kelvarin?socketTimeout=60&connectTimeout=5",
    KELVARIN_DB_USER: "kelvarin",
    KELVARIN_DB_PASSWORD: "database",
    KELVARIN_BLOBS_DIR: `${userData}/data/blobs`,
  })
  // Cache switches change the form of the start from -jar to a class path with a main class. The
  // slice skips the four heap, collector and common switches, so it begins at the cache switch.
  // The delimiter is a semicolon on Windows and a colon elsewhere, and the asterisk is Java's
  // wildcard for the jars in a folder.
  const cached = serviceCommandLine(service, settings, "/cache/quendle.jar", ["-XX:SharedArchiveFile=x"])
  expect(cached.slice(4, 9)).toEqual([
    "-XX:SharedArchiveFile=x",
    `-DLOG_DIR=${userData}/logs`,
    "-cp",
    `/cache/quendle.jar${delimiter}/app/backend/lib/*`,
    "pallwick.ontology.desktop.DesktopApplication",
  ])
})

test("the rule service gets neither the launch key nor the administrator's password", () => {
  const service = ruleService(settings)
  expect(serviceCommandLine(service, settings, service.jar)).toEqual([
    "-Xmx512m",
    "-XX:common",
    `-DLOG_DIR=${userData}/logs`,
    "-jar",
    "/app/backend/jars/ambrith.jar",
    "--server.port=4",
    "--server.address=127.0.0.1",
    "--spring.profiles.active=desktop",
    "--swrl.access-check.enabled=false",
    "--app.auth-service-url=http://127.0.0.1:3",
    "--ontology.editor.service.url=http://127.0.0.1:3",
    "--app.email.enabled=false",
    "--spring.mail.host=localhost",
    "--management.health.mail.enabled=false",
  ])
  // Taking three entries out leaves what both services share, so the signing key and the database
  // login are expected in the rule service as well.
  const { KELVARIN_DESKTOP_LAUNCH_KEY, KELVARIN_ALLOWED_ORIGINS, APP_ADMIN_PASSWORD, ...rest } =
    ontologyServer(settings).environment
  expect(service.environment).toEqual(rest)
})

test("a real Java runtime takes every switch", async () => {
  const java = await check({ backendFolder: "/nowhere" })
  // Fails instead of skipping, so a machine without Java cannot pass unnoticed.
  if (!java) throw new Error("This test needs a Java runtime 17 or newer")
  mkdirSync(places.tmp)
  const commonSwitches = jvmSafetyFlags(places.diagnostics, places.tmp, true)
  // A real runtime would refuse the made-up -XX:common, so the true common switches replace it.
  const real = { ...settings, java: java.program, commonSwitches }
  for (const { program, args, environment } of [
    ...[ontologyServer(real), ruleService(real)].map(service => ({
      program: service.java,
      args: serviceCommandLine(service, real, service.jar),
      environment: service.environment,
    })),
    tripleStoreLaunch(real),
  ]) {
    // Only the part for Java itself is kept. With -version after it, Java checks the switches,
    // prints its version and ends, so the jars need not exist.
    const switches = args.slice(0, args.indexOf("-jar"))
    // Keeps the test from passing on a list that is nearly empty.
    expect(switches.length).toBeGreaterThan(5)
    const env = { ...process.env, ...environment }
    const { status, stderr } = spawnSync(program, [...switches, "-version"], { encoding: "utf8", env })
    // Java prints the answer to -version on the error stream, not on standard output.
    expect(stderr).toMatch(/version "\d+/)
    expect(status).toBe(0)
  }
})
