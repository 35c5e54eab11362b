import installers from "../installers.json" with { type: "json" }

/**
 * By which Linux desktops show the application and open files with it. A link to it in `~/.local/share/applications`
 * does, wherever the folder lies: the program is looked for beside the file itself.
 */
export function desktopEntry(program: string): string {
  const command = `exec "$(dirname "$(readlink -f "$0")")/${program}" "$@"`
  // Quoted as an argument, and the backslashes once more as a text of the file.
  const quoted = command.replace(/["$`\\]/g, "\\\\$&")
  const mediaTypes = new Set(installers.fileAssociations.map(({ mimeType }) => mimeType))
  return [
    "[Desktop Entry]",
    "Type=Application",
    `Name=${installers.productName}`,
    `Comment=${installers.extraMetadata.description}`,
    `Exec=sh -c "${quoted}" %k %F`,
    `Categories=${installers.linux.category};`,
    `MimeType=${[...mediaTypes].join(";")};`,
    "",
  ].join("\n")
}
