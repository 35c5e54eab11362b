import { contextBridge, ipcRenderer } from "electron"

contextBridge.exposeInMainWorld("__DESKTOP_API_URL__", ipcRenderer.sendSync("config:get-sync").apiBaseUrl)
contextBridge.exposeInMainWorld("desktopBridge", { getConfig: () => ipcRenderer.invoke("config:get") })
