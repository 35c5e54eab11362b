import { readFileSync } from "node:fs"
import { join } from "node:path"
import { app } from "electron"
import { type DownloadAddresses, downloadAddresses } from "../downloadAddresses.ts"
import { SYNC_PORT } from "../services/SyncManager.ts"
import { ownPageAddress } from "./servePage.ts"

const {
  DESKTOP_IS_DEV,
  DESKTOP_DEV_UI_URL = "http://localhost:5173",
  KELVARIN_SYNC_PORT = SYNC_PORT,
} = process.env

/** In development mode the backend runs elsewhere and the page comes from a development server. */
export const IS_DEV = DESKTOP_IS_DEV === "1" || (!app.isPackaged && DESKTOP_IS_DEV !== "0")
export const DEV_API_URL = process.env.DESKTOP_DEV_API_URL ?? "http://localhost:8083"

export const pageAddress = IS_DEV ? DESKTOP_DEV_UI_URL : ownPageAddress
export const javaDownloadAddress =
  process.env.KELVARIN_JAVA_DOWNLOAD_URL ?? "https://adoptium.net/temurin/releases/"

/** A release was given them while it was packed. */
const packed: { downloads?: DownloadAddresses } = JSON.parse(
  readFileSync(join(app.getAppPath(), "package.json"), "utf8"),
)
export const { updates: UPDATE_URL, installer: MANUAL_DOWNLOAD_URL } = packed.downloads ?? downloadAddresses()

/** 0 leaves folder sync out, for copies that run side by side. */
export const syncPort = Number(KELVARIN_SYNC_PORT)

export const userData = app.getPath("userData")
/** A packed application uses what it came with; one from source can be given other builds. */
const builds: NodeJS.ProcessEnv = app.isPackaged ? {} : process.env
export const resourcesFolder =
  builds.KELVARIN_RESOURCES_FOLDER ??
  (app.isPackaged ? process.resourcesPath : join(app.getAppPath(), "resources"))
/** What `desktop/scripts/buildWindows.ts` has put together. */
export const windowsFolder = join(app.getAppPath(), "desktop", "dist")
export const pageFolder = builds.KELVARIN_PAGE_FOLDER ?? join(app.getAppPath(), "renderer", "dist")
