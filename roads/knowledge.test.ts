/*
 * Follows what a matter gathers besides its own files: notes, a pool shared with another matter, a
 * company's site, captured web pages and a watched search. The web is played by `putPages`, which
 * has to be called before the step that looks for those pages. Where two people matter, a second
 * window on the same matter acts as the colleague, and waits in one window show that the other's
 * change has been saved and passed on. Time passes by `moveClock` and not by waiting.
 */
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { moveClock, openWindow, screenshot } from "./application";
import { openMatter } from "./matter";
import { putPages } from "./small-web";

test("what a matter knows: notes, a pool with another client's matter, and a company's web site", async () => {
  const page = await openMatter(await openWindow("/matters"));
  await page.getByRole("button", { name: "Knowledge", exact: true }).click();
  await page.getByRole("button", { name: "New note" }).click();
  await page.getByRole("textbox", { name: "New note" }).fill("The roofer can testify after January 20 only.");
  await page.getByRole("textbox", { name: "New note" }).press("Enter");
  // A note's button is named by its text, and names match by part. "The roofer can testify"
  // therefore finds the note under each of its later wordings, while the full sentence, as waited
  // for below, proves that a given wording was saved.
  await page.getByRole("button", { name: "The roofer can testify" }).click();
  await page.getByRole("textbox", { name: "Edit note" }).fill("The roofer can testify in March.");
  await page.getByRole("textbox", { name: "Edit note" }).press("Enter");
  await page.getByRole("button", { name: "The roofer can testify in March." }).waitFor();

  // A colleague deletes the note under somebody's hands.
  await page.getByRole("button", { name: "The roofer can testify" }).click();
  // No Enter follows, so this text exists only in the first window's editor when the colleague
  // deletes the note.
  await page.getByRole("textbox", { name: "Edit note" }).fill("The roofer can testify in April, by video.");
  const colleague = await openMatter(await openWindow("/matters"));
  await colleague.getByRole("button", { name: "Knowledge", exact: true }).click();
  await colleague.getByRole("listitem").filter({ hasText: "The roofer" }).hover();
  await colleague.getByRole("listitem").filter({ hasText: "The roofer" }).getByLabel("Delete note").click();
  // The question that follows has a button of the same name, so the search is limited to the
  // dialog.
  await colleague.getByRole("dialog").getByRole("button", { name: "Delete note" }).click();
  await page.getByText("This note was deleted while you were writing.").waitFor();
  await screenshot(page, "a deleted note");
  await page.getByRole("button", { name: "Save as new note" }).click();
  // Waiting in the colleague's window shows that the new note was stored, and not merely drawn
  // where it was written.
  await colleague.getByRole("button", { name: "The roofer can testify in April, by video." }).waitFor();
  await page.bringToFront();

  // What is being written is still there after a look at another page, beside what a colleague has saved meanwhile.
  await page.getByRole("button", { name: "The roofer can testify" }).click();
  // Two texts are left unsent here, one in the edited note and one in a new note, before the page
  // turns to Files. Each must come back in its own field.
  await page.getByRole("textbox", { name: "Edit note" }).fill("The roofer can testify in May.");
  await page.getByRole("button", { name: "New note" }).click();
  await page.getByRole("textbox", { name: "New note" }).fill("Half a thought");
  await page.getByRole("button", { name: /^Files/ }).click();
  await colleague.getByRole("button", { name: "The roofer can testify" }).click();
  await colleague.getByRole("textbox", { name: "Edit note" }).fill("The roofer can testify in June.");
  await colleague.getByRole("textbox", { name: "Edit note" }).press("Enter");
  // June has to be saved before the first window returns to its notes; otherwise there might be no
  // newer text yet for the May draft to clash with.
  await colleague.getByRole("button", { name: "The roofer can testify in June." }).waitFor();
  await page.getByRole("button", { name: "Knowledge", exact: true }).click();
  await page.getByText("Somebody has changed this text since you began to write.").waitFor();
  await screenshot(page, "a note that a colleague has changed");
  expect(await page.getByRole("textbox", { name: "New note" }).inputValue()).toBe("Half a thought");
  // Escape gives up one text at a time: the new note is dropped first, and the edit must still
  // read May, neither lost nor replaced by the colleague's June.
  await page.getByRole("textbox", { name: "New note" }).press("Escape");
  expect(await page.getByRole("textbox", { name: "Edit note" }).inputValue()).toBe("The roofer can testify in May.");
  await page.getByRole("textbox", { name: "Edit note" }).press("Escape");

  await page.getByRole("button", { name: "New pool" }).click();
  await page.getByLabel("Name of the new pool").fill("1418 Lamont Street");
  await page.getByRole("button", { name: "All", exact: true }).click();
  await page.getByRole("checkbox", { name: /Calloway Farms v/ }).check();
  await expectAccessible(page, "the pool");
  // The two are the matter this page is on and the Calloway one just checked. The button stays
  // disabled until the box about what is required beforehand is checked too.
  const create = page.getByRole("button", { name: "Create pool with 2 matters" });
  expect(await create.isDisabled()).toBe(true);
  await page.getByRole("checkbox", { name: /Required before adding/ }).check();
  await create.click();
  await page.getByText("2 matters · conflicts reviewed").waitFor();

  const shop = "http://www.kessler.example/retail";
  // The address typed below names only the first page. The count of 2 pages waited for at the end
  // needs the team page as well, to which the first one links.
  await putPages(
    { url: shop, title: "Kessler", body: `<p>We let shops. <a href="${shop}/team">Our team</a></p>` },
    { url: `${shop}/team`, title: "Team", body: "<p>Led by Ruth Kessler.</p>" },
  );
  await page.getByRole("button", { name: "Add website" }).click();
  await page.getByLabel("Website address, after https://").fill("https://www.kessler.example/retail");
  await page.getByRole("radio", { name: /Someone new/ }).check();
  await expectAccessible(page, "the web site");
  await page.getByRole("dialog").getByRole("button", { name: "Add website" }).click();
  await page.getByRole("heading", { name: "kessler.example" }).waitFor();
  await page.getByText(/^2 pages · read/).waitFor();
  await expectAccessible(page, "the knowledge");
});

const NOTICE = `<title>Notice</title><h1>Order to repair the roof</h1><p>Replace the roof of 1418 Lamont Street.</p>`;
/**
 * The heading is what the capture should show. The script would open a message box and a window if
 * it ran.
 */
const HOSTILE = `<h1>Your session has ended</h1><form>Password <input></form>
  <script>alert("Sign in again"); window.open("/"); </script>`;

test("a page from the web is found, captured and filed, and nothing in it acts", async () => {
  // Titles and descriptions carry markup on purpose. The first must be shown as "Notice of
  // violation & order", with its tags dropped and its entity decoded; the second as plain "Sign
  // in", without the image whose error handler would rename the document.
  await putPages(
    {
      url: "http://permits.example/4417",
      title: "Notice of <b>violation</b> &amp; order",
      description: "Roof covering",
      body: NOTICE,
    },
    {
      url: "http://evil.example/",
      title: "<img src=x onerror=document.title='owned'>Sign in",
      description: "<iframe src='https://evil.example'></iframe>Your violation was seen",
      body: HOSTILE,
    },
  );
  const page = await openMatter(await openWindow("/matters"));
  await page.getByRole("button", { name: /^Search/ }).click();
  await page.getByLabel("What to search the web for").fill("code violations of Hartwell Bakehouse LLC");
  await page.keyboard.press("Enter");
  await expectAccessible(page, "the question");
  // The question names the client, and the search waits for this consent before it goes out.
  await page.getByRole("button", { name: "Search anyway" }).click();
  await page.getByRole("button", { name: "Sign in", exact: true }).waitFor();
  // What was typed as "code violations of Hartwell Bakehouse LLC" is searched with the name in
  // quotation marks and put first.
  await page.getByText('"Hartwell Bakehouse LLC" code violations').first().waitFor();
  // `count` doesn't wait, so a zero means something only once the results are on the page, which
  // the two waits above make sure of.
  expect(await page.locator("main img, main iframe").count()).toBe(0);
  await expectAccessible(page, "the search");

  await page.getByRole("button", { name: "Sign in", exact: true }).click();
  const viewer = page.getByRole("region", { name: "Web page viewer" });
  // A browser of its own starts for each capture.
  const patience = { timeout: 60_000 };
  await viewer.getByText("Your session has ended").waitFor(patience);
  await viewer.getByRole("button", { name: "Reject" }).click();
  // "Restore" shows that the rejection was taken in before the next result is opened in the same
  // viewer.
  await viewer.getByRole("button", { name: "Restore" }).waitFor();

  await page.getByRole("button", { name: "Notice of violation & order" }).click();
  await viewer.getByText("Replace the roof of 1418 Lamont Street.").waitFor(patience);
  await viewer.getByRole("button", { name: "Download the capture's files" }).click();
  // The whole list is compared in order, so a kind of file that is added, dropped or moved has to
  // be changed here too.
  expect(await page.getByRole("menuitem").allInnerTexts()).toEqual([
    "Page (PDF)",
    "Screenshot (PNG)",
    "Page text (TXT)",
    "Capture record (JSON)",
  ]);
  // Closes the menu, so that it doesn't lie over the viewer's other buttons.
  await page.keyboard.press("Escape");
  await viewer.getByRole("button", { name: "Add to Files" }).click();
  await expectAccessible(page, "the capture");
  await viewer.getByRole("button", { name: "Open in Files" }).click();
  await page.getByRole("heading", { name: /^Notice of violation & order/ }).waitFor();
  await page.getByText("Replace the roof of 1418 Lamont Street.").first().waitFor();
});

test("a watched search brings what is new", async () => {
  await putPages({ url: "http://permits.example/1", title: "Elevator permits", body: NOTICE });
  const page = await openMatter(await openWindow("/matters"));
  await page.getByRole("button", { name: /^Search/ }).click();
  await page.getByLabel("What to search the web for").fill("elevator permits");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Elevator permits", exact: true }).waitFor();
  await page.getByRole("radiogroup", { name: "Monitoring" }).getByText("On", { exact: true }).click();
  await page.getByText("Watching").first().waitFor();
  // The second page appears only after the watch is on, so the first search can't have found it.
  await putPages({ url: "http://permits.example/2", title: "Elevator inspection", body: NOTICE });
  // A little over a week: the extra 0.01 of a day is 14.4 minutes, so the clock lands clearly past
  // the seventh day and not right on it.
  await moveClock(7.01 * 24 * 3600_000);
  await page.getByRole("button", { name: "Elevator inspection" }).waitFor();
  // Only one result may be marked as new; the permits page from the first search must not be.
  expect(await page.getByText("New", { exact: true }).count()).toBe(1);
});
