/** The steps that most roads through a matter begin with. */
import type { Page } from "playwright-core";
import { mainWindow } from "./application";

export async function openMatter(page?: Page, name = "Hartwell Bakehouse: lease"): Promise<Page> {
  const shown = page ?? (await mainWindow());
  // A new window goes to Today by itself, and on a slow machine would do so after this.
  await shown.waitForURL(/#\/\w/);
  await goTo(shown, "#/matters");
  // Today names the matter too, and more than once.
  await shown.getByRole("heading", { name: "Matters", level: 1 }).waitFor();
  await shown.getByText(name).first().click();
  await shown.getByRole("button", { name: "New chat" }).waitFor();
  return shown;
}

export const goTo = (page: Page, hash: string): Promise<void> =>
  page.evaluate((address) => {
    location.hash = address;
  }, hash);

export const composer = (page: Page) => page.getByRole("textbox", { name: "Ask Tolvo", exact: true });

export async function ask(page: Page, question: string): Promise<void> {
  await composer(page).fill(question);
  await composer(page).press("Enter");
}

/** The card of a paper that Tolvo wrote in the open chat, which may itself be named after the request for it. */
export const paperCard = (page: Page, title: string) =>
  page.locator("[data-thread-row]").getByRole("button", { name: title }).last();

/** What each message of the open chat says. */
export const thread = (page: Page): Promise<string[]> => page.locator("[data-thread-row]").allInnerTexts();

/**
 * Answers what is asked of itself while drafts are open: to check a court's format, and to leave one draft for another.
 * Both can be asked at once: the covered one can't be pressed yet, and its turn comes when the other has gone.
 */
export async function stayWithDraft(page: Page): Promise<void> {
  for (const name of ["I'll confirm before filing", "Stay here"]) {
    const answer = page.getByRole("button", { name });
    await page.addLocatorHandler(answer, () => answer.click({ timeout: 1000 }).catch(() => {}), { noWaitAfter: true });
  }
}
