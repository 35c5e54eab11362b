import shippedPackages from "./shippedPackages.json" with { type: "json" }

export interface OpenSourceLibrary {
  readonly name: string
  /** An SPDX identifier, or a short phrase where there is no single licence. */
  readonly license: string
  readonly url?: string
  /** Which part of the application it serves. */
  readonly usedIn: string
}

/** Programs that run beside the application's own, and so are in no list of packages. */
const programs: readonly OpenSourceLibrary[] = [
  {
    name: "Chromium",
    license: "BSD-3-Clause",
    url: "https://www.chromium.org",
    usedIn: "The desktop's window",
  },
  { name: "Electron", license: "MIT", url: "https://www.electronjs.org", usedIn: "The desktop shell" },
  { name: "Node.js", license: "MIT", url: "https://nodejs.org", usedIn: "The ontology server" },
  {
    name: "Syncthing",
    license: "MPL-2.0",
    url: "https://syncthing.net",
    usedIn: "Synchronisation of the desktop with other computers",
  },
  { name: "Konclude", license: "LGPL-3.0-only", url: "https://www.derivo.de", usedIn: "The reasoner" },
]

/** What each package does here; `npm run list-libraries` writes the rest of its row. */
export const usesOfPackages: Readonly<Record<string, string>> = {
  "@fontsource-variable/inter": "The typeface of the user interface",
  "@fontsource-variable/jetbrains-mono": "The typeface of source texts",
  "@stomp/stompjs": "Real-time collaboration",
  "@tanstack/react-virtual": "Long lists and trees of the user interface",
  axios: "The page's requests to the server",
  busboy: "Uploads to the ontology server",
  conf: "The desktop's settings",
  "devtools-protocol": "The desktop's window in Chromium",
  dompurify: "The assistant's answers",
  "electron-updater": "Updates of the desktop application",
  esbuild: "Plugins and the desktop's window in Chromium",
  "idb-keyval": "Unsaved texts in the browser",
  "lucide-react": "The icons of the user interface",
  marked: "The assistant's answers",
  nodemailer: "Mails of the ontology server",
  oxigraph: "The store for SPARQL queries",
  react: "The user interface",
  "react-dom": "The user interface",
  "sockjs-client": "Real-time collaboration",
  sparqljs: "SPARQL queries",
  tailwindcss: "The look of the user interface",
  ws: "Real-time collaboration",
  yauzl: "Uploads of archives",
  zustand: "The state of the editor screen",
}

export const openSourceLibraries: readonly OpenSourceLibrary[] = [
  ...programs,
  ...shippedPackages.map(({ neededBy, ...row }) => ({
    ...row,
    usedIn: usesOfPackages[row.name] ?? `Needed by ${neededBy}`,
  })),
]
