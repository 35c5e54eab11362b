import { existsSync } from "node:fs"
import { delimiter, join } from "node:path"
import type { BackendPlaces } from "./BackendPlaces.ts"
import type { BackendPorts } from "./BackendPorts.ts"
import type { GeneratedSecrets } from "./DesktopSecrets.ts"
import { DB_USER, jdbcUrl } from "./PostgresRuntime.ts"
import type { MemoryBudget } from "./ResourcePolicy.ts"

/** What the command lines of the Java services are made from. */
export interface JavaSettings {
  readonly places: BackendPlaces
  readonly ports: BackendPorts
  readonly secrets: GeneratedSecrets
  /** Known to the ontology server and the page of this launch alone. */
  readonly launchKey: string
  readonly allowedOrigins: readonly string[]
  readonly budget: MemoryBudget
  /** The runtime that was found. */
  readonly java: string
  /** Switches for every Java process: what to do without memory, where to write, what the system needs. */
  readonly commonSwitches: readonly string[]
}

/** One of the maker's services, which may run from its jar or from a start-up cache. */
export interface JavaService {
  readonly name: "Desktop" | "SWRL"
  readonly java: string
  readonly jar: string
  readonly cacheFolder: string
  readonly environment: Readonly<Record<string, string>>
  /** The runtime's switches for memory. */
  readonly memory: readonly string[]
  /** The runtime's switches that run a jar: the shipped one, or the one of the start-up cache. */
  readonly run: (jar: string) => readonly string[]
  /** The service's own switches. */
  readonly switches: readonly string[]
}

const DESKTOP_MAIN_CLASS = "pallwick.ontology.desktop.DesktopApplication"

export function ontologyServer(settings: JavaSettings): JavaService {
  const { places, ports, secrets, launchKey, allowedOrigins, budget, java } = settings
  const own = localAddress(ports.desktop)
  const tripleStore = `${localAddress(ports.fuseki)}/kelvarin`
  return {
    name: "Desktop",
    java,
    jar: places.ontologyServerJar,
    cacheFolder: join(places.startupCaches, "desktop"),
    environment: {
      ...runtimeEnvironment,
      ...databaseEnv(settings),
      KELVARIN_DESKTOP_LAUNCH_KEY: launchKey,
      KELVARIN_ALLOWED_ORIGINS: allowedOrigins.join(","),
      JWT_SECRET: secrets.jwtSecret,
      APP_ADMIN_PASSWORD: secrets.adminPassword,
    },
    memory: [`-Xmx${budget.backendMb}m`, "-XX:+UseG1GC", "-XX:MaxGCPauseMillis=200"],
    run: jar =>
      jar === places.ontologyServerJar
        ? [`-Dloader.path=${places.libraries}`, "-jar", jar]
        : ["-cp", [jar, `${places.libraries}/*`].join(delimiter), DESKTOP_MAIN_CLASS],
    switches: switches({
      "server.port": ports.desktop,
      "server.address": "127.0.0.1",
      "spring.profiles.active": "desktop",
      "kelvarin.fuseki.queryEndpoint": `${tripleStore}/query`,
      "kelvarin.fuseki.updateEndpoint": `${tripleStore}/update`,
      "kelvarin.fuseki.gspEndpoint": `${tripleStore}/data`,
      "sparql.endpointUrl": `${tripleStore}/query`,
      "sparql.updateEndpointUrl": `${tripleStore}/update`,
      "sparql.endpoint-url": `${tripleStore}/query`,
      "kelvarin.data.dir": places.ontologies,
      "app.auth-service-url": own,
      "auth.service.url": own,
      "ontology.editor.url": own,
      // The proxy starts the rule service when it is needed.
      "kelvarin.swrl.service.url": localAddress(ports.proxy),
      "app.base-url": own,
      "spring.main.allow-bean-definition-overriding": true,
      "spring.main.allow-circular-references": true,
      "kelvarin.desktop.mode": true,
      "kelvarin.desktop.owlapi-first": true,
      "kelvarin.desktop.plugins.bundled-dir": places.pluginBundles,
      "app.email.enabled": false,
      "openproject.enabled": false,
      "spring.mail.host": "localhost",
      "management.health.mail.enabled": false,
      // A placeholder; the integration is off.
      "openproject.api.key": "noop",
    }),
  }
}

export function ruleService(settings: JavaSettings): JavaService {
  const { places, ports, secrets, budget, java } = settings
  const editor = localAddress(ports.desktop)
  return {
    name: "SWRL",
    java: swrlJavaBin(places, java),
    jar: places.ruleServiceJar,
    cacheFolder: join(places.startupCaches, "swrl"),
    environment: { ...runtimeEnvironment, ...databaseEnv(settings), JWT_SECRET: secrets.jwtSecret },
    memory: [`-Xmx${budget.swrlMb}m`],
    run: jar => ["-jar", jar],
    switches: switches({
      "server.port": ports.swrl,
      "server.address": "127.0.0.1",
      "spring.profiles.active": "desktop",
      "swrl.access-check.enabled": false,
      "app.auth-service-url": editor,
      "ontology.editor.service.url": editor,
      "app.email.enabled": false,
      "spring.mail.host": "localhost",
      "management.health.mail.enabled": false,
    }),
  }
}

/** The command line that runs a service from this jar. */
export function serviceCommandLine(
  { memory, run, switches }: JavaService,
  { places, commonSwitches }: JavaSettings,
  jar: string,
  cacheSwitches: readonly string[] = [],
): readonly string[] {
  return [
    ...memory,
    ...commonSwitches,
    ...cacheSwitches,
    `-DLOG_DIR=${places.logs}`,
    ...run(jar),
    ...switches,
  ]
}

/** The rule service may have a runtime of its own. */
export function swrlJavaBin(
  { ruleServiceRuntime }: BackendPlaces,
  java: string,
  environment: NodeJS.ProcessEnv = process.env,
): string {
  const { JAVA17_HOME } = environment
  const name = process.platform === "win32" ? "java.exe" : "java"
  const own = [ruleServiceRuntime, ...(JAVA17_HOME ? [JAVA17_HOME] : [])].map(home => join(home, "bin", name))
  return own.find(path => existsSync(path)) ?? java
}

/** What some systems need of every Java process. */
export function platformSwitches({ data }: BackendPlaces): readonly string[] {
  // The folder never exists, so that Java does without sockets in the file system.
  if (process.platform === "win32") {
    return [`-Djdk.net.unixdomain.tmpdir=${join(data, "unix-sockets-disabled")}`]
  }
  return process.mas ? ["-XX:-UsePerfData"] : []
}

export function localAddress(port: number): string {
  return `http://127.0.0.1:${port}`
}

/** Switches that the user has set for Java programs of their own are none for these. */
const runtimeEnvironment = { JAVA_TOOL_OPTIONS: "-Dfile.encoding=UTF-8", JAVA_OPTS: "", _JAVA_OPTIONS: "" }

function databaseEnv({ places, ports, secrets }: JavaSettings) {
  return {
    KELVARIN_DB_URL: `${jdbcUrl(ports.postgres)}?socketTimeout=60&connectTimeout=5`,
    KELVARIN_DB_USER: DB_USER,
    KELVARIN_DB_PASSWORD: secrets.dbPassword,
    KELVARIN_BLOBS_DIR: places.blobs,
  }
}

function switches(values: Readonly<Record<string, string | number | boolean>>): readonly string[] {
  return Object.entries(values).map(([name, value]) => `--${name}=${value}`)
}
