/*
 * Spends a day on one matter's calendar and task list. An event is typed with dates that can and
 * can't be read, then saved, removed and brought back by Undo, and afterwards met as a deadline
 * among the tasks. A second window on the same task list then completes a task that the first one
 * wrote, which shows that both follow the same data. The event's title ties the steps together, as
 * the later searches go by it.
 */
import { test } from "vitest";
import { expectAccessible } from "./accessible";
import { openWindow } from "./application";
import { openMatter } from "./matter";

test("a matter's dates and tasks are kept, brought back, and seen in another window", async () => {
  const page = await openMatter(await openWindow("/matters"));
  const title = `Inventory due ${Date.now()}`; // The road may run twice.
  const tabs = page.getByRole("navigation", { name: "Matter" });
  await page.getByRole("heading", { name: "Needs your review" }).waitFor();
  await expectAccessible(page);

  await tabs.getByRole("button", { name: "Details" }).click();
  await page.getByRole("button", { name: "Calendar →" }).click();
  await page.getByText("List", { exact: true }).click();
  await page.getByRole("button", { name: "Add event" }).click();
  await page.getByRole("textbox", { name: "Title" }).fill(title);
  const day = page.getByRole("textbox", { name: "Date" });
  await day.focus();
  // Each entry pairs what is typed with what the field must say to it. The order matters: the last
  // one, February 3, 2031, stays in the field and is what the form goes on with.
  for (const [typed, told] of [
    ["2/30/2031", "February 2031 has 28 days."],
    ["sometime in May", "This can’t be read as a date."],
    ["2031-02-04", "Tue, Feb 4, 2031"],
    ["2/3/2031", "Mon, Feb 3, 2031"],
  ] as const) {
    // Selects what is there, so that the next date replaces the last one and isn't added to it.
    await page.keyboard.press("ControlOrMeta+a");
    await page.keyboard.type(typed);
    // What is no date is not sent; a real one is only named.
    if (!told.endsWith("2031")) await page.keyboard.press("Enter");
    await page.getByText(told).waitFor();
  }
  await expectAccessible(page);
  await page.keyboard.press("ArrowDown");
  await page.getByRole("dialog", { name: "Choose a date" }).waitFor();
  await expectAccessible(page);
  await page.keyboard.press("Enter");
  await page.keyboard.press("Enter");
  // A locator looks anew each time it is used, so this one also finds the event that Undo puts
  // back.
  const date = page.getByRole("listitem").filter({ hasText: title });
  await date.getByText("2031").waitFor();
  await date.hover();
  await date.getByRole("button", { name: "Remove event" }).click();
  // The event must be gone first; otherwise the wait after Undo could be met by the entry that was
  // about to vanish.
  await date.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Undo" }).click();
  await date.waitFor();
  await expectAccessible(page);

  // The second window's address is the first one's hash without its "#", with "calendar" turned
  // into "tasks", so it opens on the same matter.
  const other = await openWindow(new URL(page.url()).hash.slice(1).replace("calendar", "tasks"));
  await tabs.getByRole("button", { name: "Details" }).click();
  await page.getByRole("button", { name: "Tasks →" }).click();
  // The deadline stands among the tasks, until it is met.
  const met = page.getByRole("button", { name: `Mark done: ${title}` });
  await met.click();
  await met.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "New task" }).click();
  await page.getByRole("textbox", { name: "Title" }).fill("Call the appraiser");
  await page.keyboard.press("Enter");
  await other.getByRole("button", { name: "Mark done: Call the appraiser" }).click();
  // The task was marked done in the other window, and must leave this one without a reload.
  await page.getByText("Call the appraiser").waitFor({ state: "detached" });

  await tabs.getByRole("button", { name: "Drafts" }).click();
  await page.getByRole("heading", { name: "Draft Documents" }).waitFor();
  await expectAccessible(page);
});
