import { fileURLToPath } from "node:url"
import tailwind from "@tailwindcss/vite"
import react from "@vitejs/plugin-react"
import { defineConfig } from "vite"

/** A page that frames the application could otherwise send it the messages of a host. */
const headers = { "Content-Security-Policy": "frame-ancestors 'self'" }

export default defineConfig({
  root: fileURLToPath(new URL(".", import.meta.url)),
  plugins: [react(), tailwind()],
  server: { host: "localhost", port: 5173, strictPort: true, headers },
  preview: { host: "localhost", headers },
  build: { outDir: "dist", emptyOutDir: true, chunkSizeWarningLimit: 2000 },
})
