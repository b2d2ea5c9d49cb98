/*
 * Plays scripted model answers into chat windows: one whose sources open, a long chat disturbed by
 * notes, reloads and a stop, and one cut off by a kill. The scripts are set before the question
 * that sets them going. Numbered paragraphs serve as progress marks: waiting for one tells how far
 * an answer has come, and counting them shows whether any was lost. The second test is one
 * continuous story, whose later parts lean on the windows and answers of the earlier ones.
 */
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { openWindow, restart, screenshot, scriptModel } from "./application";
import { joinAs } from "./colleague";
import { ask, composer, goTo, openMatter, thread } from "./matter";

const SENTENCE = "The tenant may renew when notice reaches the landlord in time, and only receipt counts.";
/**
 * The full stop after the number keeps the marks apart: "First 2." is found neither in "First 12."
 * nor in "First 20."
 */
const paragraphs = (name: string, count: number) =>
  Array.from({ length: count }, (_, place) => `${name} ${place + 1}. ${SENTENCE}`).join("\n\n");

const ANSWER = `### The notice of default does not hold
The lease asks for notice by certified mail. [Retail Lease Agreement.pdf p. 2]

| Date | What happened |
|---|---|
| September 2 | Notice of default [2026-09-02 Notice of default.pdf p. 1] |
`;

test("a question in a matter becomes an answer whose sources open", async () => {
  const page = await openMatter();
  // The wait after the tool call leaves time to see "Listing files" before the second script
  // brings the answer.
  await scriptModel(
    { steps: [{ text: "I'll look at the file." }, { tool: "listFiles", input: {} }, { wait: 2500 }] },
    { steps: [{ text: ANSWER }] },
  );
  await ask(page, "Was the notice of default any good?");
  await page.getByText("Listing files").waitFor();
  await page.getByRole("heading", { name: "The notice of default does not hold" }).waitFor();
  await page.getByRole("cell", { name: "Notice of default" }).waitFor();
  // Without exact, the name would match a "Source 10" as well.
  await page.getByRole("button", { name: "Source 1", exact: true }).first().click();
  await page.getByRole("heading", { name: "Retail Lease Agreement.pdf" }).waitFor();
  await page.getByText("Article 4. Operating costs").waitFor();
  await screenshot(page, "chat answer with its source");
  await expectAccessible(page);
});

test("a note, a reload and a stop lose nothing, and a colleague sees it all", async () => {
  const other = await joinAs("paralegal@firm.example");
  const page = await openMatter();
  // On a slow machine too the note comes before the answer ends.
  await scriptModel(
    { steps: [{ text: paragraphs("First", 15) }, { wait: 60_000 }] },
    { steps: [{ text: paragraphs("Then", 25) }] },
  );
  await ask(page, "When does the lease end?");
  await page.getByText("First 2.").waitFor();
  await goTo(other, new URL(page.url()).hash);
  await other.getByText("First 2.").waitFor();
  // Measured while an answer is running and again after the stop at the end: the colleague's box
  // must keep its height.
  const boxHeight = () => other.locator("form[data-voice-chat]").evaluate((box) => box.getBoundingClientRect().height);
  const heightMeanwhile = await boxHeight();

  await ask(page, "Only the renewal, please.");
  // Together: what follows soon scrolls it away.
  await Promise.all([
    page.getByText("Then 1.").waitFor(),
    other.getByText("Paused here for the next message — continued below it.").waitFor(),
  ]);

  await composer(page).fill("half a thought");
  await page.reload();
  await page.getByText("Then 25.").waitFor();
  // A lost paragraph would give 24 marks, one shown twice 26.
  expect((await thread(page)).at(-1)?.match(/Then \d+/g)).toHaveLength(25);
  expect((await thread(other)).at(-1)?.match(/Then \d+/g)).toHaveLength(25);
  await expect.poll(() => composer(page).inputValue()).toBe("half a thought");
  await page.getByRole("button", { name: "Clear draft" }).click();
  expect(await composer(page).inputValue()).toBe("");
  await page.keyboard.press("Control+z");
  await expect.poll(() => composer(page).inputValue()).toBe("half a thought");
  // However long the chat, the window itself has nothing to scroll.
  expect(await page.evaluate(() => document.documentElement.scrollHeight - window.innerHeight)).toBe(0);

  // The last words of a turn that ends while the window is being loaded reach the chat all the same.
  await scriptModel({ steps: [{ text: paragraphs("Unheard", 20) }] });
  // Scrolled up, the chat offers the jump; asking must bring it back to the end, so the button is
  // gone once the new answer shows.
  await page.getByText("First 2.").scrollIntoViewIfNeeded();
  await page.getByRole("button", { name: "Jump to latest" }).waitFor();
  await ask(page, "And what follows?");
  await page.getByText("Unheard 3.").waitFor();
  expect(await page.getByRole("button", { name: "Jump to latest" }).count()).toBe(0);
  // Each script is held back for three seconds and the reload waits only for the commit, so the
  // answer runs on while the page has no code to hear it.
  await page.route("**/*.js", async (route) => {
    await new Promise((done) => setTimeout(done, 3000));
    await route.continue();
  });
  await page.reload({ waitUntil: "commit" });
  await page.getByText("Unheard 20.").waitFor();
  // The later reload in this test is to load its scripts without the delay.
  await page.unroute("**/*.js");
  await other.getByText("Unheard 20.").waitFor();

  // The same with a note that waits below the answer for a step to end.
  const slow = { command: "python3", args: ["-c", "import time; time.sleep(4)"] };
  // The command sleeps four seconds, which keeps the step running while the note is sent and its
  // waiting line is seen.
  await scriptModel({ steps: [{ tool: "run", input: slow }] }, { steps: [{ text: "With the note." }] });
  await ask(page, "Count the days.");
  await page.getByText("Running analysis").waitFor();
  await ask(page, "Business days.");
  await page.getByText("Finishing the current step, then your note.").waitFor();
  await page.reload();
  await page.getByText("With the note.").waitFor();

  // A long question covers nothing of the answer that it is about.
  await composer(page).fill("Another line\n".repeat(8));
  const covered = async () => {
    // Bottom of the answer less top of the box: 300 + 20 - 340 gives -20, a gap of 20 pixels.
    // While either has no box the result is undefined, which fails the comparison and is polled
    // again.
    const answer = await page.getByText("With the note.").boundingBox();
    const box = await page.locator("form[data-voice-chat]").boundingBox();
    return answer && box ? answer.y + answer.height - box.y : undefined;
  };
  await expect.poll(covered).toBeLessThan(0);
  await composer(page).fill("");

  // Another window on the same chat takes the running answer for nobody else's, and who types on loses no letter.
  const second = await openWindow(new URL(page.url()).hash.slice(1));
  await second.getByText("With the note.").waitFor();
  await scriptModel({ steps: [{ text: paragraphs("Stopped", 30) }] });
  await ask(page, "Tell me everything.");
  // Bare keys go to whatever has the focus, so this also shows that the composer kept it after
  // sending.
  await page.keyboard.type("And then");
  await second.getByText("Stopped 3.").waitFor();
  await expect.poll(() => composer(page).inputValue()).toBe("And then");
  await page.getByRole("button", { name: "Stop" }).click();
  await other.getByText("Stopped.", { exact: true }).waitFor();
  expect(await boxHeight()).toBe(heightMeanwhile);
  expect((await thread(second)).at(-1)).toContain("Stopped 3.");
});

test("after a crash in the middle of an answer the chat is there as it was", async () => {
  let page = await openMatter();
  await scriptModel({ steps: [{ text: paragraphs("Before", 40) }] });
  await ask(page, "Begin, then the power fails.");
  await page.getByText("Before 5.").waitFor();
  await restart("kill");

  page = await openMatter();
  await page.getByText("Begin, then the power fails.").first().click();
  // One paragraph short of the last one seen, so that text still on its way when the kill came
  // does not decide the test.
  await page.getByText("Before 4.").waitFor();
  await page.getByText("The connection dropped partway through").waitFor();
  await scriptModel({ steps: [{ text: "Here is the rest." }] });
  await ask(page, "continue");
  await page.getByText("Here is the rest.").waitFor();
});
