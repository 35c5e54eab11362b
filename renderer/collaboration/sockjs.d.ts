/** The file of the package that works in a page. */
declare module "sockjs-client/dist/sockjs.min.js" {
  export { default } from "sockjs-client"
}
