/*
 * Checks where the menu entries stand on macOS and elsewhere, and what the dialogs say. The layout
 * is read straight from the template for either system, whichever one runs the test. The dialogs
 * are read back from shellScript, which records what the system was asked to show.
 */
import { Menu, type MenuItemConstructorOptions } from "electron";
import { expect, test } from "vitest";
import { shellScript } from "../../local/shell/script";
import { buildAppMenu, menuTemplate, showAboutDialog } from "./app-menu";

/**
 * An entry is named by its label, else by its role, else by its type, so a plain role such as
 * "quit" shows up as itself.
 */
const labels = (items: MenuItemConstructorOptions[]) => items.map(({ label, role, type }) => label ?? role ?? type);
/**
 * The place goes to at(), so -1 means the last menu, which is Help.
 */
const entries = (isMac: boolean, place: number) =>
  labels((menuTemplate(isMac).at(place)?.submenu ?? []) as MenuItemConstructorOptions[]);

test("About and the update check stand where each system's users look for them", () => {
  expect(entries(true, 0).slice(0, 2)).toEqual(["About Tolvo Law", "Check for Updates…"]);
  expect(entries(true, -1)).toEqual(["Tolvo Law Help", "What's New in Tolvo", "Tolvo Law Website"]);
  expect(entries(false, 0)).toEqual(["quit"]);
  expect(entries(false, -1).slice(-2)).toEqual(["About Tolvo Law", "Check for Updates…"]);
});

test("without a window the system says what an update check found", async () => {
  buildAppMenu();
  shellScript.reset();
  const help = Menu.getApplicationMenu()?.items.at(-1)?.submenu;
  help?.items.at(-1)?.click();
  // click() returns before the update check has finished, so the dialog is polled for.
  await expect
    .poll(() => shellScript.takeAsked())
    .toEqual([
      {
        kind: "showMessageBox",
        details: expect.objectContaining({
          type: "info",
          message: "Updates disabled",
          detail: "Updates are disabled in development.",
        }),
      },
    ]);
  await showAboutDialog();
  expect(shellScript.takeAsked()).toMatchObject([{ details: { detail: expect.stringMatching(/^Version \d/) } }]);
});
