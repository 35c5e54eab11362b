/*
 * Starts the page in the `root` element, if there is one.
 */
import "./core/serviceWorkers/ServiceWorkerBlocker.ts"
import "./ui/inputMethod.ts"
import "./ui/theme.css"
import { startPage } from "./app/start.tsx"

const root = document.getElementById("root")
if (root) startPage(root)
