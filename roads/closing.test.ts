/*
 * Ends the application in different ways and checks what the user is asked first and what is still
 * there afterwards. The tests share one running application, so a test that ends it also starts it
 * again, through clickToTheEnd or restart. The first and third put a scripted reply in place
 * before askForLongAnswer sends the question. Page handles from before a restart are of no use
 * after it, which is why mainWindow is asked again.
 */
import type { Locator, Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { clickMenu, mainWindow, openWindow, restart, screenshot, scriptModel, unscriptModel } from "./application";
import { composer, openMatter } from "./matter";
import { controlNetwork, setDelay } from "./slow-network";

const LONG_ANSWER = Array.from({ length: 60 }, (_, place) => `Line ${place + 1}. Notice counts on receipt.`).join(
  "\n\n",
);

async function askForLongAnswer(): Promise<Page> {
  const page = await mainWindow();
  await openMatter(page);
  await page.getByRole("textbox", { name: "Ask Tolvo" }).fill("When does the lease end?");
  await page.getByRole("textbox", { name: "Ask Tolvo" }).press("Enter");
  return page;
}

const question = (page: Page) => page.getByRole("dialog").filter({ hasText: "Tolvo is still working on an answer." });

/** Clicks what ends the application, and starts it again for the next road. */
async function clickToTheEnd(page: Page, button: Locator): Promise<void> {
  // The wait is set up before the click, since the page can close before the click returns.
  const closed = page.waitForEvent("close");
  // The page may be gone before the click is reported.
  await button.click().catch(() => {});
  await closed;
  await restart();
}

test("quitting in the middle of an answer asks first, and does what the user says", async () => {
  await scriptModel({ steps: [{ text: LONG_ANSWER }] });
  const page = await askForLongAnswer();
  await page.getByText("Line 2.").waitFor();
  await clickMenu("File", "quit");
  await question(page).waitFor();
  await screenshot(page, "question before closing");
  await question(page).getByRole("button", { name: "Keep Tolvo open" }).click();
  await question(page).waitFor({ state: "detached" });
  // The last line can only come if the answer kept running while the question stood open.
  await page.getByText("Line 60.").waitFor();

  await scriptModel({ steps: [{ text: LONG_ANSWER }] });
  await askForLongAnswer();
  await page.getByText("Line 2.").last().waitFor();
  await clickMenu("File", "quit");
  await clickToTheEnd(page, question(page).getByRole("button", { name: "Close anyway" }));
});

test("quitting over words that are not saved asks first, and they stay", async () => {
  const page = await openMatter(await mainWindow());
  const isUnsaved = () => page.evaluate(async () => (await api.updater.mainBusy()).unsaved);
  await page.getByRole("button", { name: "Details" }).click();
  await page.getByRole("button", { name: "Tasks →" }).click();
  await page.getByRole("button", { name: "New task" }).click();
  await page.getByRole("textbox", { name: "Title" }).fill("Half a task");
  // The quit must wait until the application itself counts the title as unsaved, or it could close
  // without asking.
  await expect.poll(isUnsaved).toBe(true);
  await clickMenu("File", "quit");
  const asked = page.getByRole("dialog").filter({ hasText: "Something that you wrote or changed is not saved yet." });
  await asked.getByRole("button", { name: "Keep Tolvo open" }).click();
  await asked.waitFor({ state: "detached" });
  expect(await page.getByRole("textbox", { name: "Title" }).inputValue()).toBe("Half a task");
  // Giving up the half-written task clears the unsaved state, so it does not hold up a later quit.
  await page.keyboard.press("Escape");
  await expect.poll(isUnsaved).toBe(false);
});

test("a build that the gateway refuses is covered, and can only be updated or closed", async () => {
  // What an earlier answer left to do in the background may ask first.
  const refusal = { steps: [{ status: 426, body: { error: { minVersion: "9.0.0", message: "Too old for us." } } }] };
  await scriptModel(refusal, refusal, refusal);
  // Registered at once, so that refusals nobody used are taken away even if the test fails
  // halfway.
  onTestFinished(unscriptModel);
  const page = await askForLongAnswer();
  const overlay = page.getByRole("alertdialog", { name: "Update required" });
  // The sentence joins two fields of the refusal: the message "Too old for us." and the minVersion
  // 9.0.0.
  await overlay.getByText("Too old for us. Tolvo 9.0.0 or newer is required.").waitFor();
  expect(await overlay.getByRole("button").allInnerTexts()).toEqual([
    "Quit Tolvo",
    expect.stringMatching(/^Download from localhost/),
  ]);
  const updates = await page.evaluate(async () => {
    const heard: { type: string; error?: string }[] = [];
    // Subscribed before the start, so that the first update is not missed; the made-up id keeps
    // updates of other conversations out of the list.
    api.agent.onEvent(({ conversationId, update }) => conversationId === "refused" && heard.push(update));
    await api.agent.start({ conversationId: "refused", message: "Hello", organizationId: "any" });
    return heard;
  });
  expect(updates).toEqual([
    { type: "error", error: "Too old for us. [code:client_update_required]" },
    { type: "done" },
  ]);
  await clickToTheEnd(page, overlay.getByRole("button", { name: "Quit Tolvo" }));
});

test("words typed without a connection outlive a power cut, in a draft as in a message", async () => {
  const openMemo = async (page: Page) => {
    await openMatter(page);
    await page.getByRole("button", { name: "Drafts" }).first().click();
    await page.getByText("Intake memo.docx").click();
    const paper = page.locator(".tde-editor p", { hasText: "She wants to stay." });
    const makeEditable = page.getByRole("button", { name: "Make editable" });
    // The draft opens either as an editable paper or with a button that makes it so; whichever
    // shows first ends the wait.
    await paper.or(makeEditable).first().waitFor();
    if (await makeEditable.isVisible()) await makeEditable.click();
    return paper;
  };
  const page = await openWindow();
  await controlNetwork(page);
  await page.reload();
  const paper = await openMemo(page);
  await paper.click();
  // A delay far longer than the test stands in for having no connection.
  await setDelay(page, 1e9);
  await page.keyboard.type("Offline ");
  await page.getByText("They are kept on this computer").waitFor();
  const main = await openMatter();
  await composer(main).fill("Half a question");
  // A kill leaves no room for the closing questions, so what comes back must have been stored
  // before it.
  await restart("kill");

  expect(await (await openMemo(await mainWindow())).innerText()).toContain("Offline ");
  await openMatter();
  await expect.poll(async () => composer(await mainWindow()).inputValue()).toBe("Half a question");
});
