import "./core/ServiceWorkerBlocker.ts"
import "./ui/theme.css"
import { startPage } from "./core/app/start.tsx"

const root = document.getElementById("root")
if (root) startPage(root)
