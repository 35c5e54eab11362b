import { localStore } from "./browserStorage.ts"

export type DeploymentType = "cloud" | "self-hosted"

/** Where the cloud service lives; a build or the serving page names its own gateways instead. */
const cloudService = {
  gateway: "https://api.kelvarin.example",
  webHost: "app.kelvarin.example",
  apiHost: "api.kelvarin.example",
  developmentHosts: ["dev.kelvarin.example", "staging.kelvarin.example"],
} as const

const selfHostedGateway = "http://localhost:80"

/** The gateways that the build was made with, else those that the serving page names. */
function clientConfig(): { readonly cloudGateway: string; readonly selfHostedGateway: string } {
  const built = {
    cloudGateway: import.meta.env.VITE_CLOUD_GATEWAY_URL,
    selfHostedGateway: import.meta.env.VITE_SELF_HOSTED_GATEWAY_URL,
  }
  const served = {
    cloudGateway: window.__KELVARIN_CONFIG__?.CLOUD_GATEWAY_URL,
    selfHostedGateway: window.__KELVARIN_CONFIG__?.SELF_HOSTED_GATEWAY_URL,
  }
  const { cloudGateway, selfHostedGateway } = built.cloudGateway || built.selfHostedGateway ? built : served
  return {
    cloudGateway: typeof cloudGateway === "string" ? cloudGateway : "",
    selfHostedGateway: typeof selfHostedGateway === "string" ? selfHostedGateway : "",
  }
}

export function isDeploymentType(value: unknown): value is DeploymentType {
  return value === "cloud" || value === "self-hosted"
}

export function resolveDeploymentType(): DeploymentType {
  const host = window.location.hostname
  if (host === cloudService.webHost || host === cloudService.apiHost) return "cloud"
  const stored = localStore.get("deploymentType")
  return isDeploymentType(stored) ? stored : "cloud"
}

/** The ontology server's address for a deployment; in the desktop always the local one. */
export function resolveGatewayUrl(deploymentType?: DeploymentType): string {
  if (window.__DESKTOP_API_URL__) return window.__DESKTOP_API_URL__
  if ((deploymentType ?? resolveDeploymentType()) === "self-hosted") {
    return clientConfig().selfHostedGateway || selfHostedGateway
  }
  return clientConfig().cloudGateway || servingHost() || cloudService.gateway
}

export function getGatewayUrl(): string {
  return resolveGatewayUrl()
}

export function getCloudGatewayUrl(): string {
  return clientConfig().cloudGateway || cloudService.gateway
}

/** The site that serves the page, when it is somebody's own installation behind one address. */
function servingHost(): string | undefined {
  const { protocol, hostname } = window.location
  const otherHosts: readonly string[] = [
    "localhost",
    "127.0.0.1",
    cloudService.webHost,
    cloudService.apiHost,
    ...cloudService.developmentHosts,
  ]
  const isServed = protocol === "http:" || protocol === "https:"
  return isServed && !otherHosts.includes(hostname) ? `${protocol}//${hostname}` : undefined
}
