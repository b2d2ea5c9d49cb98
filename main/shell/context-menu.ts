/** The main window's right-click menu: spelling and the standard edit commands. */
import { type BrowserWindow, type ContextMenuParams, Menu, type MenuItemConstructorOptions } from "electron";

const MAX_SUGGESTIONS = 6;

type Clicked = Pick<ContextMenuParams, "isEditable" | "misspelledWord" | "dictionarySuggestions" | "selectionText"> & {
  editFlags: Pick<ContextMenuParams["editFlags"], "canCut" | "canCopy" | "canPaste" | "canSelectAll">;
  x: number;
  y: number;
};
/**
 * What the items do, passed in as functions so that the menu can be put together and tested
 * without a window.
 */
type Actions = {
  replaceMisspelling: (word: string) => void;
  addToDictionary: (word: string) => void;
  inspect: (x: number, y: number) => void;
};

export function installContextMenu(window: BrowserWindow, isDevelopment: boolean): void {
  const page = window.webContents;
  const actions: Actions = {
    replaceMisspelling: (word) => page.replaceMisspelling(word),
    // The word goes into the session's dictionary, so it holds for other pages of that session as
    // well.
    addToDictionary: (word) => page.session.addWordToSpellCheckerDictionary(word),
    inspect: (x, y) => page.inspectElement(x, y),
  };
  page.on("context-menu", (_event, clicked) => {
    const items = contextMenuItems(clicked, actions, isDevelopment);
    // A click on plain page text outside development gives no items, and then no empty menu pops
    // up.
    if (items.length > 0) Menu.buildFromTemplate(items).popup({ window });
  });
}

/**
 * Builds the items from the click alone: spelling first, then editing, or just copy for selected
 * text outside a field, and last the development item.
 */
export function contextMenuItems(
  clicked: Clicked,
  actions: Actions,
  isDevelopment: boolean,
): MenuItemConstructorOptions[] {
  const { isEditable, editFlags, selectionText } = clicked;
  const items: MenuItemConstructorOptions[] = [];
  if (isEditable && clicked.misspelledWord) items.push(...spellingItems(clicked, actions), { type: "separator" });
  if (isEditable) {
    items.push(
      { role: "cut", enabled: editFlags.canCut },
      { role: "copy", enabled: editFlags.canCopy },
      { role: "paste", enabled: editFlags.canPaste },
      { type: "separator" },
      { role: "selectAll", enabled: editFlags.canSelectAll },
    );
  } else if (selectionText.trim()) {
    // A selection of nothing but spaces offers no copy.
    items.push({ role: "copy", enabled: editFlags.canCopy });
  }
  if (isDevelopment) {
    // The separator needs something above it; a menu that holds only the inspect item starts
    // without one.
    if (items.length > 0) items.push({ type: "separator" });
    items.push({ label: "Inspect Element", click: () => actions.inspect(clicked.x, clicked.y) });
  }
  return items;
}

function spellingItems(
  { misspelledWord, dictionarySuggestions }: Clicked,
  actions: Actions,
): MenuItemConstructorOptions[] {
  const suggestions = dictionarySuggestions
    .slice(0, MAX_SUGGESTIONS)
    .map((word) => ({ label: word, click: () => actions.replaceMisspelling(word) }));
  // Without suggestions a disabled line takes their place, so the menu still shows that the word
  // was checked. Ten suggestions are cut to the first six.
  return [
    ...(suggestions.length > 0 ? suggestions : [{ label: "No spelling suggestions", enabled: false }]),
    { label: "Add to dictionary", click: () => actions.addToDictionary(misspelledWord) },
  ];
}
