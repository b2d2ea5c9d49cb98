/*
 * Checks how the pages behave whatever they hold: names for their controls, room at small sizes,
 * and where the focus goes. The tests open a window, or join as the owner, and most run
 * `expectAccessible` on each state they reach. Sizes and positions are measured in the page
 * itself, since a layout that jumps can't be seen from its text. Dialogs and menus share
 * `openAndLeave`, which returns with the layer closed and so can be called for one after the
 * other.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { openWindow } from "./application";
import { joinAs } from "./colleague";
import { goTo, openMatter } from "./matter";

test("every page of the sidebar has a title and a name for each of its controls, in any size", async () => {
  const page = await openWindow();
  const entries = page.getByRole("navigation", { name: "Main" }).getByRole("button");
  // `all()` below takes the entries that are there at that moment and doesn't wait, so the sidebar
  // has to be filled first.
  await entries.filter({ hasText: "Matters" }).waitFor();
  for (const entry of await entries.all()) {
    const title = await entry.innerText();
    await entry.press("Enter");
    // Today greets by the time of day, while the other pages repeat their sidebar entry as the
    // title.
    const name = title === "Today" ? /^Good (morning|afternoon|evening)/ : title;
    await page.getByRole("heading", { level: 1, name }).waitFor();
    await expectAccessible(page, title);
  }
  // Twice the size leaves the page half the room.
  await page.setViewportSize({ width: 640, height: 430 });
  await entries.filter({ hasText: "Matters" }).press("Enter");
  await page.getByText(/^Showing/).waitFor();
  // A larger number than the window's width would mean that something sticks out and the page
  // scrolls sideways.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(640);
  await expectAccessible(page, "Matters at 200 %");
});

test("a page keeps its edges when it gets too long for the window", async () => {
  const page = await openWindow("/tools");
  // Gives the left and right edge of the page's header at a certain window height, and whether the
  // content is longer than its room.
  const edges = async (height: number) => {
    await page.setViewportSize({ width: 1280, height });
    return page.locator("main").evaluate((main) => {
      const head = main.querySelector("header")?.getBoundingClientRect();
      return { left: head?.left, right: head?.right, scrolls: main.scrollHeight > main.clientHeight };
    });
  };
  await page.getByRole("heading", { name: "Tools", level: 1 }).waitFor();
  const whole = await edges(860);
  // The comparison below says something only if the page fits at first. At 860 it must not scroll,
  // at 200 it must, and both edges have to be the same, so a scrollbar may not push them.
  expect(whole.scrolls).toBe(false);
  expect(await edges(200)).toEqual({ ...whole, scrolls: true });
});

test("a document that opens leaves its page room, and what was clicked where it was", async () => {
  const page = await openWindow();
  await page.setViewportSize({ width: 1280, height: 860 });
  await openMatter(page);
  await page.getByRole("button", { name: /^Files/ }).click();
  const row = page.getByRole("button", { name: "Rent ledger 2026.xlsx", exact: true });
  // Until then the line above the list may still be missing.
  await page
    .getByText(/documents ready/)
    .first()
    .waitFor();
  // Measured before the document opens, to compare with the row's height on the page afterwards.
  const place = await row.boundingBox();
  await row.dblclick();
  await page.getByRole("heading", { name: "Rent ledger 2026.xlsx" }).waitFor();
  const tabs = page.getByRole("navigation", { name: "Matter" });
  // Polled, as the page is still making room. More than 500 wide and less than 50 high means that
  // the tabs kept a usable width and didn't break into several lines.
  await expect.poll(async () => (await tabs.boundingBox())?.width).toBeGreaterThan(500);
  expect((await tabs.boundingBox())?.height).toBeLessThan(50);
  // While the page slides aside its lines may break for a moment.
  await expect.poll(async () => (await row.boundingBox())?.y).toBe(place?.y);
  await expectAccessible(page, "Files beside a document");

  await page.getByRole("button", { name: "Close Doc viewer" }).click();
  await page.getByRole("button", { name: "Minimize the sidebar" }).waitFor();
});

test("a page that is pressed while the last one still fades in opens", async () => {
  const page = await openMatter();
  const tabs = page.getByRole("navigation", { name: "Matter" });
  // Playwright would wait until a press can arrive; a hand doesn't.
  const place = async (name: string) => {
    // Ten pixels inside the upper left corner, so that the press lands on the button and not on
    // its edge.
    const box = await tabs.getByRole("button", { name }).boundingBox();
    return [(box?.x ?? 0) + 10, (box?.y ?? 0) + 10] as const;
  };
  // Both places are taken before the first press, so nothing has to be looked up between the two.
  const [details, knowledge] = [await place("Details"), await place("Knowledge")];
  await page.mouse.click(...details);
  // `ready` resolves when the transition's animation is about to start, so the second press falls
  // into the fade. Without a running transition this goes on at once.
  await page.evaluate(() => (document as { activeViewTransition?: ViewTransition }).activeViewTransition?.ready);
  await page.mouse.click(...knowledge);
  await page.getByRole("heading", { name: "Matter Knowledge" }).waitFor({ timeout: 5000 });
});

test("the kit's layers open, close and give focus back by keyboard alone", async () => {
  const page = await openWindow("/kit");
  await page.getByRole("heading", { name: "The kit" }).waitFor();
  await expectAccessible(page, "kit");
  const dialogs = ["A form", "Long and wide", "In steps", "As a palette", "Confirm", "Delete, which fails"];
  const asked = ["Run a command", "Read a web page", "New terms", "What’s new"];
  // One at a time: each layer is closed again, with the focus back on its button, before the next
  // is opened.
  for (const name of [...dialogs, "Open drawer", ...asked]) await openAndLeave(page, name, "dialog");
  for (const name of ["Open menu", "Open here"]) await openAndLeave(page, name, "menu");

  // Nobody gets round new terms: neither past them with Tab nor by a question to the assistant.
  await page.getByRole("button", { name: "New terms" }).click();
  // Three ways out are tried in turn: a press beside the dialog, Tab backwards and the shortcut of
  // the ask palette.
  await page.mouse.click(10, 10);
  await page.keyboard.press("Shift+Tab");
  await page.keyboard.press("Control+k");
  const dialog = page.getByRole("dialog");
  // The list has one entry for each open dialog, so `[true]` says two things: no second dialog has
  // opened, and the focus is inside the one that is there.
  expect(await dialog.evaluateAll((open) => open.map((one) => one.contains(document.activeElement)))).toEqual([true]);
  await dialog.getByRole("checkbox").check();
  await dialog.getByRole("button", { name: "Accept and continue" }).click();
  await dialog.waitFor({ state: "detached" });
});

test("neither Back nor the ask palette leaves a half-filled dialog behind unasked", async () => {
  const page = await joinAs("owner@firm.example");
  await goTo(page, "#/team");
  await page.getByRole("button", { name: "Invite" }).click();
  const address = page.getByRole("dialog").getByRole("textbox").first();
  await address.fill("new@firm.example");
  // Answers the question whether to leave and waits until it is gone, so that the next attempt has
  // to bring up a new one.
  const stay = async () => {
    const button = page.getByRole("button", { name: "Keep editing" });
    await button.click();
    await button.waitFor({ state: "detached" });
  };

  await page.goBack();
  await stay();
  await page.keyboard.press("Control+k");
  await page.getByRole("textbox", { name: "Ask Tolvo, or find a matter" }).fill("tools");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await stay();
  // The address has survived both attempts, Back and the palette.
  expect(await address.inputValue()).toBe("new@firm.example");

  // The third time the question is answered the other way, and now the dialog goes.
  await page.goBack();
  await page.getByRole("button", { name: "Leave without saving" }).click();
  await address.waitFor({ state: "detached" });
});

test("whoever waits at a gate is told why", async () => {
  const page = await openWindow("/kit");
  const kit = page.getByRole("heading", { name: "The kit" });
  await kit.waitFor();
  const gates = ["connecting", "offline", "sign-in-missing", "account-missing", "refused", "disabled", "join-pending"];
  for (const gate of [...gates, "finish-setup"]) {
    await page.evaluate((name) => {
      location.hash = `#/kit?screen=${name}`;
    }, gate);
    // The kit's heading has to be gone first, or the check would look at the kit and not at the
    // gate.
    await kit.waitFor({ state: "detached" });
    await expectAccessible(page, gate);
  }
});

/**
 * Opens a layer from its button, checks that it takes the focus, and leaves it with Escape.
 * Dialogs must also hold the focus while Tab is pressed; menus are not asked for that.
 */
async function openAndLeave(page: Page, name: string, role: "dialog" | "menu"): Promise<void> {
  const button = page.getByRole("button", { name, exact: true });
  // Pressing a key on a locator focuses the button first, which makes it the place that the focus
  // has to return to.
  await button.press("Enter");
  const layer = page.getByRole(role);
  await layer.waitFor();
  // An element also contains itself, so focus on the layer as a whole counts as inside.
  const isInside = () => layer.evaluate((element) => element.contains(document.activeElement));
  await expect.poll(isInside, { message: `${name} takes focus` }).toBe(true);
  if (role === "dialog") {
    for (let presses = 0; presses < 8; presses++) await page.keyboard.press("Tab");
    expect(await isInside(), `${name} keeps focus`).toBe(true);
  }
  // Limited to the layer by its role, so the page behind it isn't checked again each time.
  await expectAccessible(page, name, `[role=${role}]`);
  await page.keyboard.press("Escape");
  await layer.waitFor({ state: "detached" });
  // The very button has to have the focus, not something near it. It is polled, because the focus
  // may come back a moment after the layer has gone.
  const hasFocus = () => button.evaluate((element) => element === document.activeElement);
  await expect.poll(hasFocus, { message: `${name} gives focus back` }).toBe(true);
}
