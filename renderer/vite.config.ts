import { fileURLToPath } from "node:url"
import tailwind from "@tailwindcss/vite"
import react from "@vitejs/plugin-react"
import { defineConfig } from "vite"
import { pageHeaders as headers } from "./pageHeaders.ts"

export default defineConfig({
  root: fileURLToPath(new URL(".", import.meta.url)),
  plugins: [react(), tailwind()],
  server: { host: "localhost", port: 5173, strictPort: true, headers },
  preview: { host: "localhost", headers },
  build: { outDir: "dist", emptyOutDir: true, chunkSizeWarningLimit: 2000 },
})
