/** A court paper is written in, by two windows and the assistant, and saved. */
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { mainWindow, openWindow, screenshot, scriptModel, unscriptModel } from "./application";
import { ask, openMatter, paperCard, stayWithDraft } from "./matter";

const SPEC = ".tolvo/build/partial-summary-judgment.json";
const BUILD = { command: "python3", args: [".tolvo/skills/court-filing/make_filing.py", SPEC] };
const PAPERS = ["Motion for Partial Summary Judgment", "Proposed Order on Partial Summary Judgment"] as const;

test("a motion is drafted, changed by two windows and by Tolvo, and saved as a version", async () => {
  await unscriptModel();
  const page = await mainWindow();
  await stayWithDraft(page);
  await openMatter(page, "Calloway Farms v. Meridian Foods");
  await page.getByRole("button", { name: "New chat" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Skip" }).click();
  await ask(page, "Draft a motion for partial summary judgment");
  await page.getByText("It drafts this one paper for the example firm").waitFor();
  const chat = await page.evaluate(() => location.hash.slice(1));
  // What is still to be filled in comes into sight at the first press, which opens its paper.
  await page.getByRole("button", { name: "[BAR NUMBER]" }).click();
  const blank = page.locator("[data-tde-field]", { hasText: "[BAR NUMBER]" });
  const isInSight = () => blank.evaluate((field) => field.getBoundingClientRect().bottom < innerHeight);
  await expect.poll(isInSight).toBe(true);
  const marked = () => page.evaluate(() => [...(CSS.highlights.get("tde-pinned") ?? [])].join());
  await expect.poll(marked).toBe("[BAR NUMBER]");
  const paragraph = (window: typeof page) => window.locator(".tde-editor p", { hasText: "the movant is entitled" });
  await paragraph(page).click({ position: { x: 60, y: 8 } });
  // Who presses Tab to indent writes on in the same place, and Escape closes the menu and not the paper.
  await page.keyboard.type("He");
  await page.keyboard.press("Tab");
  await page.keyboard.type("re");
  // The first and the last words of the paper stand in its caption and its certificate.
  for (const [key, words] of [
    ["End", "counsel of record"],
    ["Home", "DISTRICT COURT"],
  ] as const) {
    await page.keyboard.press(`Control+${key}`);
    expect(await page.evaluate(() => document.activeElement?.textContent)).toContain(words);
  }
  // Below the last block the paper goes on.
  await page.keyboard.press("Control+End");
  await page.keyboard.press("Enter");
  await page.keyboard.type("under seal.");
  // Who presses beside a line writes on in that line.
  const added = page.locator(".ProseMirror > p").last();
  const { x = 0, y = 0 } = (await added.boundingBox()) ?? {};
  await page.mouse.click(x - 15, y + 8);
  await page.keyboard.type("Filed ");
  expect(await added.innerText()).toBe("Filed under seal.");
  await page.getByRole("toolbar").getByRole("button", { name: "More" }).press("Enter");
  await page.getByRole("menuitem", { name: "Insert checkboxes" }).waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("menu").waitFor({ state: "detached" });

  // A numbered paragraph keeps its number where it begins a page.
  await page.locator(".tde-editor p", { hasText: "moves under Federal Rule" }).click();
  const begun = page.locator("li > .tde-page-gap + p");
  while ((await begun.count()) === 0) {
    await page.keyboard.press("End");
    await page.keyboard.press("Enter");
    await page.waitForTimeout(100);
  }
  const mark = begun.evaluate((paragraph) => getComputedStyle(paragraph, "::before").content);
  expect(await mark).not.toBe("none");

  // Another form of the last paragraph on a page leaves the break below it in sight.
  const last = page.locator(".ProseMirror > p:has(+ .tde-page-gap)").first();
  await page.locator(".tde-editor p", { hasText: "A rejection must also include" }).click();
  while ((await last.count()) === 0) {
    await page.keyboard.press("End");
    await page.keyboard.press("Enter");
    await page.keyboard.insertText("Another paragraph.");
    await page.waitForTimeout(100);
  }
  const breaks = page.locator(".tde-page-band-between");
  const count = await breaks.count();
  await last.click();
  await page.getByRole("toolbar").getByRole("button", { name: "Center" }).click();
  await page.waitForTimeout(300);
  expect(await breaks.count()).toBe(count);

  const other = await openWindow(chat);
  await stayWithDraft(other);
  await paperCard(other, PAPERS[0]).click();
  await expect.poll(() => paragraph(other).innerText()).toContain("Here");
  // The first press sets the caret where it lands.
  const name = other.locator(".tde-court-caption").getByText("CALLOWAY FARMS, INC.");
  await name.click({ position: { x: 1, y: 8 } });
  await other.keyboard.type("THE ");
  await other.keyboard.press("End");
  await other.keyboard.type(" AND SONS");
  const caption = page.locator(".tde-court-caption");
  await expect.poll(() => caption.innerText()).toContain("THE CALLOWAY FARMS, INC. AND SONS,");

  const change = `s=open("${SPEC}").read();open("${SPEC}","w").write(s.replace("extends the time","extends that time"))`;
  const read = PAPERS.map((name) => ({ tool: "readDocument", input: { path: `Generated Documents/${name}.docx` } }));
  await scriptModel(
    { steps: [...read, { tool: "run", input: { command: "python3", args: ["-c", change] } }] },
    { steps: [{ tool: "run", input: BUILD }] },
    { steps: [{ text: "One word is changed." }] },
  );
  const place = () => paragraph(page).evaluate((words) => words.getBoundingClientRect().top);
  await paragraph(page).scrollIntoViewIfNeeded();
  const before = await place();
  await ask(page, "Change one word");
  await page.getByText("Tolvo suggested 1 change", { exact: true }).waitFor();
  // The bar above takes its room there: what is being read doesn't move.
  expect(Math.abs((await place()) - before)).toBeLessThan(2);
  await screenshot(page, "a proposal in the open draft");
  await expectAccessible(page, "the editor", ".tl-live-draft");
  await page.getByRole("button", { name: "Accept all" }).click();
  await page.keyboard.press("Control+s");
  await page.getByRole("button", { name: "Save Doc" }).waitFor({ state: "detached" });
  await expect.poll(() => other.getByRole("button", { name: "Save Doc" }).count()).toBe(0);
  const text = await other.locator(".tde-editor").innerText();
  expect([text.includes("extends that time"), text.includes("Here"), text.includes("AND SONS")]).toEqual([
    true,
    true,
    true,
  ]);
  await page.getByRole("button", { name: "Close Doc viewer" }).click();
});
