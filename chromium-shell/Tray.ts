import type * as Electron from "electron"
import { PartOfElectron } from "./PartOfElectron.ts"

type Item = Electron.MenuItemConstructorOptions

export class Menu extends PartOfElectron {
  readonly items: readonly Item[]

  static buildFromTemplate(items: readonly Item[]): Menu {
    return new Menu(items)
  }

  static setApplicationMenu(): void {
    // Chromium's window has no menu of ours.
  }

  constructor(items: readonly Item[] = []) {
    super()
    this.items = items
  }
}

/** No icon is drawn: a test presses it. */
export class Tray extends PartOfElectron {
  static current: Tray | undefined
  menu: Menu | undefined

  constructor(_image: string) {
    super()
    Tray.current = this
  }

  setToolTip(): void {}

  setContextMenu(menu: Menu): void {
    this.menu = menu
  }
}
