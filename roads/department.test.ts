/*
 * Sets up a legal department as a new user and walks through its pages, gathering each line of
 * text or hint that uses a law firm's words. Those lines land in one set, prefixed with the
 * address where they were found, and the set has to be empty at the end. Before each reading the
 * page must have come to rest, or late text would escape. A last step turns a setting off and
 * checks that the notice speaks of the company.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { addresses } from "./application";
import { signUp, startColleague } from "./colleague";

/**
 * Whole words only, so "Confirm" doesn't count as "firm".
 */
const OF_A_LAW_FIRM = /\b(?:firms?|clients?|partners?|engagement|co-counsel|opposing|practice)\b/i;
/** The name of a privilege. */
const OF_BOTH = /attorney.client/i;

test("no page of a legal department speaks of a law firm", async () => {
  const { page } = await startColleague();
  // The time in the address makes a new account at each run.
  await signUp(page, "Dana Reed", `dana.${Date.now()}@brook.example`);
  // The company is created on the web page, in a second tab of the same browser context, and the
  // first page goes on from there.
  const site = await page.context().newPage();
  await site.goto(`${(await addresses()).web}/welcome`);
  await site.getByLabel("Name", { exact: true }).fill("Brook Foods");
  await site.getByLabel("Who you are").selectOption("in_house");
  await site.getByRole("button", { name: "Create it" }).click();
  await site.getByText("You work in Brook Foods").waitFor();
  await site.close();

  await page.getByRole("button", { name: "Open a matter" }).click();
  // The page with the form for a matter is read here, because the loop below doesn't come by it.
  const said = new Set(await wordsOfLawFirm(page));
  await page.getByLabel("Matter name").fill("Harbor Lane lease");
  await page.getByRole("button", { name: "Create matter" }).click();
  await page.getByRole("button", { name: "Skip" }).click();
  await page.getByRole("button", { name: "Confirm and open" }).click();
  await page.getByRole("heading", { name: "Harbor Lane lease" }).first().waitFor();

  const matter = page.url().replace(/^.*#|\?.*$/g, "");
  await page.evaluate(() => location.assign("#/company"));
  await page.getByRole("button", { name: /^Company documents/ }).click();
  const bylaws = { name: "Bylaws.txt", mimeType: "text/plain", buffer: Buffer.from("Bylaws of Brook Foods") };
  await page.locator("input[type=file]").setInputFiles(bylaws);
  // Every matter lists what is there.
  await page.getByRole("button", { name: "Company documents · 1" }).waitFor();
  const sections = ["overview", "chats", "work-product", "documents", "search", "details", "related", "settings"];
  // An address chooses the tab of a page only when the page opens.
  const others = ["/today", "/desk", "/company", "/matters", "/team", "/tools", "/import", "/settings?tab=firm"];
  const admin = ["billing", "playbook", "letterhead"].map((section) => `/firm-admin?section=${section}`);
  // Puts one admin address behind each of the first three pages: /today, billing, /desk, playbook,
  // /company, letterhead, /matters and so on. Another page in between makes the admin page open
  // anew, so that its section is taken from the address. From the fourth page on the slice is
  // empty.
  const pages = others.flatMap((path, place) => [path, ...admin.slice(place, place + 1)]);
  for (const path of [...sections.map((section) => `${matter}?section=${section}`), ...pages]) {
    await page.evaluate((to) => location.assign(`#${to}`), path);
    await settled(page);
    for (const text of await wordsOfLawFirm(page)) said.add(`${path}: ${text}`);
  }
  // Comparing the list instead of its length makes a failure print the pages and the words.
  expect([...said]).toEqual([]);

  await page.evaluate(() => location.assign("#/company"));
  await page.getByRole("button", { name: "Settings", exact: true }).click();
  await page.getByRole("button", { name: "Off", exact: true }).click();
  await page.evaluate((to) => location.assign(`#${to}?section=search`), matter);
  await page.getByText("An admin can turn it on in the company’s settings.").waitFor();
});

/** Until a page says the same twice, a part of it may still be on its way. */
async function settled(page: Page): Promise<void> {
  let before = "";
  // Two readings 300 ms apart have to be equal. Each reading replaces the one before, so a page
  // that keeps changing keeps the poll going until it times out.
  await expect
    .poll(
      async () => {
        const now = await page.locator("body").innerText();
        const isSame = now === before;
        before = now;
        return isSame;
      },
      { interval: 300 },
    )
    .toBe(true);
}

async function wordsOfLawFirm(page: Page): Promise<string[]> {
  // Hints live in attributes, which innerText leaves out.
  const hints = await page.evaluate(() =>
    ["placeholder", "data-tip", "title", "aria-label"].flatMap((name) =>
      [...document.querySelectorAll(`[${name}]`)].map((element) => element.getAttribute(name) ?? ""),
    ),
  );
  const texts = [...(await page.locator("body").innerText()).split("\n"), ...hints];
  // The privilege is cut out before the search, so "Attorney-client privilege" passes, while
  // "Attorney-client notes of the firm" is still caught by "firm".
  return texts.filter((text) => OF_A_LAW_FIRM.test(text.replace(OF_BOTH, "")));
}
