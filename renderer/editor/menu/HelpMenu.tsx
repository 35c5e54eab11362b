import { Info } from "lucide-react"
import { useEffect, useState } from "react"
import { MenuItem } from "../../ui/Menu.tsx"
import { MenuPanel } from "./MenuPanel.tsx"

export function HelpMenu() {
  const [version, setVersion] = useState("")
  useEffect(() => {
    import("../../accounts/appVersion.ts")
      .then(({ getAppVersion }) => getAppVersion())
      .then(setVersion)
      .catch(() => setVersion(""))
  }, [])
  return (
    <MenuPanel label="Help">
      <MenuItem icon={<Info size={14} />} disabled>
        Version {version || "…"}
      </MenuItem>
    </MenuPanel>
  )
}
