import { delimiter } from "node:path"
import type { JavaSettings } from "./JavaServices.ts"
import type { ServiceLaunch } from "./Launcher.ts"

/** The application's own ontology server, which runs on the program that the application itself runs on. */
export function ownServerLaunch(settings: JavaSettings, environment = process.env): ServiceLaunch {
  const { places, ports, launchKey, allowedOrigins, budget } = settings
  return {
    program: process.execPath,
    args: [
      places.ownServer,
      `-Xmx${budget.backendMb}m`,
      `--server.port=${ports.desktop}`,
      "--server.address=127.0.0.1",
      `--kelvarin.data.dir=${places.ontologies}`,
      "--kelvarin.desktop.mode=true",
      `--kelvarin.desktop.plugins.bundled-dir=${places.pluginBundles}`,
    ],
    environment: {
      // Electron's program then is Node's; Node itself takes no notice.
      ELECTRON_RUN_AS_NODE: "1",
      KELVARIN_DESKTOP_LAUNCH_KEY: launchKey,
      KELVARIN_ALLOWED_ORIGINS: allowedOrigins.join(","),
      // A large ontology asks for much memory at once, and in large pages that comes several times quicker on Linux.
      GLIBC_TUNABLES: environment.GLIBC_TUNABLES ?? "glibc.malloc.hugetlb=1",
      // The reasoner that came along.
      PATH: [places.ownServerPrograms, environment.PATH ?? environment.Path].filter(Boolean).join(delimiter),
    },
  }
}
