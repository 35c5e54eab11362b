// Waits for the assistant.
/** The address of the requests that do not go through the API client. */
export { getGatewayUrl as getEditorApiBase } from "../core/apiAddress.ts"
