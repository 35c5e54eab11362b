import react from "@vitejs/plugin-react"
import { defineConfig } from "vitest/config"

const files = (folders: string) => `${folders}/**/*.test.{ts,tsx}`

export default defineConfig({
  test: {
    reporters: ["default"],
    projects: [
      {
        plugins: [react()],
        test: {
          name: "page",
          environment: "jsdom",
          testTimeout: 20_000,
          include: [files("renderer")],
          setupFiles: ["renderer/testSetup.ts"],
          // A request that a test forgot to answer stays on this machine.
          env: { VITE_CLOUD_GATEWAY_URL: "http://127.0.0.1:9" },
        },
      },
      {
        test: {
          name: "node",
          environment: "node",
          include: [files("{protocol,desktop,ontology-server,chromium-shell,scripts,plugins}")],
          testTimeout: 60_000,
        },
      },
    ],
  },
})
