/** The icon set in one piece. The page itself takes single icons from "lucide-react". */
declare module "lucide-react/dist/cjs/lucide-react.js" {
  const icons: Readonly<Record<string, unknown>>
  export default icons
}
