/** Menus: the browser has the standard commands of its own, so none is drawn; tests click the others by name. */
import { record } from "./script";
import { BrowserWindow, windowEvents } from "./window";

export type MenuItemConstructorOptions = Omit<Electron.MenuItemConstructorOptions, "click" | "submenu"> & {
  click?: (item: MenuItem, window: BrowserWindow | undefined, event: object) => void;
  submenu?: MenuItemConstructorOptions[] | Menu;
};

export class MenuItem {
  label: string;
  enabled: boolean;
  submenu: Menu | undefined;
  constructor(readonly options: MenuItemConstructorOptions) {
    // An item with a role and no label is listed and found under the role: { role: "quit" }
    // answers to "quit". With neither, the label is empty.
    this.label = options.label ?? options.role ?? "";
    this.enabled = options.enabled ?? true;
    // A template array becomes a Menu here, which makes MenuItems in turn, so nested templates are
    // built to their full depth.
    this.submenu =
      options.submenu instanceof Menu ? options.submenu : options.submenu && Menu.buildFromTemplate(options.submenu);
  }
  click(): void {
    // The roles quit and close act by themselves and leave the item's own click uncalled; an item
    // with another role runs its handler, if it has one.
    if (this.options.role === "quit") windowEvents.emit("quit-chosen");
    else if (this.options.role === "close") BrowserWindow.getFocusedWindow()?.close();
    else this.options.click?.(this, BrowserWindow.getFocusedWindow() ?? undefined, {});
  }
}

export class Menu {
  private static applicationMenu: Menu | null = null;
  readonly items: MenuItem[] = [];

  static buildFromTemplate(template: (MenuItemConstructorOptions | MenuItem)[]): Menu {
    const menu = new Menu();
    for (const entry of template) menu.append(entry instanceof MenuItem ? entry : new MenuItem(entry));
    return menu;
  }
  static setApplicationMenu(menu: Menu | null): void {
    Menu.applicationMenu = menu;
  }
  static getApplicationMenu = (): Menu | null => Menu.applicationMenu;

  append = (item: MenuItem): void => void this.items.push(item);
  popup(_options?: { window?: BrowserWindow; x?: number; y?: number }): void {
    record("popup", this.labels());
  }

  labels = (): string[] => this.items.map(({ label, options }) => (options.type === "separator" ? "-" : label));
  /** Follows labels down the menu and clicks the last. */
  clickPath([label, ...rest]: string[]): void {
    // With equal labels the first item wins. The comparison uses the item's own label, not the "-"
    // that labels() shows for a separator.
    const item = this.items.find((candidate) => candidate.label === label);
    if (!item) throw new Error(`The menu has no "${label}". It has: ${this.labels().join(", ")}.`);
    if (rest.length > 0 && item.submenu) item.submenu.clickPath(rest);
    else item.click();
  }
}
