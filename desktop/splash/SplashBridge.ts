import { contextBridge, ipcRenderer } from "electron"

contextBridge.exposeInMainWorld("splashBridge", { quit: () => ipcRenderer.invoke("splash:quit") })
