import { fileURLToPath } from "node:url"
import tailwind from "@tailwindcss/vite"
import react from "@vitejs/plugin-react"
import { defineConfig } from "vite"
import { compressFiles } from "../scripts/compressFiles.ts"
import { pageHeaders as headers } from "./pageHeaders.ts"

export default defineConfig({
  root: fileURLToPath(new URL(".", import.meta.url)),
  plugins: [react(), tailwind(), compressFiles()],
  server: { host: "localhost", port: 5173, strictPort: true, headers },
  preview: { host: "localhost", headers },
  // A code editor keeps the page's files in a folder of an extension, and rewrites the addresses in index.html. In a browser these have
  // to be absolute: the page also stands under the addresses of projects and files.
  experimental: {
    renderBuiltUrl: (name, { hostType }) => (hostType === "html" ? `/${name}` : { relative: true }),
  },
  build: { outDir: "dist", emptyOutDir: true, chunkSizeWarningLimit: 2000 },
})
