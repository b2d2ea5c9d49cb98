import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { openWindow, scriptModel } from "./application";
import { openMatter } from "./matter";

test("what a matter knows: notes, a pool with another client's matter, and a company's web site", async () => {
  const page = await openMatter(await openWindow("/matters"));
  await page.getByRole("button", { name: "Knowledge", exact: true }).click();
  await page.getByRole("button", { name: "New note" }).click();
  await page.getByRole("textbox", { name: "New note" }).fill("The roofer can testify after January 20 only.");
  await page.getByRole("textbox", { name: "New note" }).press("Enter");
  await page.getByRole("button", { name: "The roofer can testify" }).click();
  await page.getByRole("textbox", { name: "Edit note" }).fill("The roofer can testify in March.");
  await page.getByRole("textbox", { name: "Edit note" }).press("Enter");
  await page.getByRole("button", { name: "The roofer can testify in March." }).waitFor();

  await page.getByRole("button", { name: "New pool" }).click();
  await page.getByLabel("Name of the new pool").fill("1418 Lamont Street");
  await page.getByRole("button", { name: "All", exact: true }).click();
  await page.getByRole("checkbox", { name: /Calloway Farms v/ }).check();
  await expectAccessible(page, "the pool");
  const create = page.getByRole("button", { name: "Create pool with 2 matters" });
  expect(await create.isDisabled()).toBe(true);
  await page.getByRole("checkbox", { name: /Required before adding/ }).check();
  await create.click();
  await page.getByText("2 matters · conflicts reviewed").waitFor();

  await page.getByRole("button", { name: "Add website" }).click();
  await page.getByLabel("Website address, after https://").fill("https://www.kessler.example/retail");
  await page.getByRole("radio", { name: /Someone new/ }).check();
  await expectAccessible(page, "the web site");
  await page.getByRole("dialog").getByRole("button", { name: "Add website" }).click();
  await page.getByRole("heading", { name: "kessler.example" }).waitFor();
  await expectAccessible(page, "the knowledge");
});

test("a page from the web is found, captured and filed, and nothing in it acts", async () => {
  const page = await openMatter(await openWindow("/matters"));
  await page.getByRole("button", { name: /^Search/ }).click();
  const results = [
    {
      title: "Notice of <b>violation</b> &amp; order",
      url: "https://permits.dc.gov/4417",
      description: "Roof covering",
    },
    {
      title: "<img src=x onerror=document.title='owned'>Sign in",
      url: "https://evil.example/",
      description: "<iframe src='https://evil.example'></iframe>Your session has ended",
    },
  ];
  await scriptModel(
    { connector: "web-search", status: 200, body: { web: { results } } },
    { connector: "web-fetch", status: 200, body: { text: "Replace the roof.", url: "https://permits.dc.gov/4417" } },
  );
  await page.getByLabel("What to search the web for").fill("code violations of Hartwell Bakehouse LLC");
  await page.keyboard.press("Enter");
  await expectAccessible(page, "the question");
  await page.getByRole("button", { name: "Search anyway" }).click();
  await page.getByRole("button", { name: "Sign in", exact: true }).waitFor();
  expect(await page.locator("main img, main iframe").count()).toBe(0);
  await expectAccessible(page, "the search");

  await page.getByRole("button", { name: "Notice of violation & order" }).click();
  await page.getByRole("button", { name: "Add to Files" }).click();
  await expectAccessible(page, "the capture");
  await page.getByRole("button", { name: "Open in Files" }).click();
  await page.getByRole("heading", { name: /^Notice of violation & order/ }).waitFor();
  await page.getByText("Replace the roof.").waitFor();
});
