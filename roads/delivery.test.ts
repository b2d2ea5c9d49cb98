/*
 * Drives a chat turn end to end with a scripted model. The first test queues the model's replies
 * before it asks, then follows a draft through criticism, a corrected answer and the citation
 * check that fills the placeholder after the turn. The second starts a long program through the
 * window's own API and signs out while it runs. Both judge the result by what the window shows or
 * hears, so the script has to be in place before the question is sent.
 */
import { expect, test } from "vitest";
import { mainWindow, screenshot, scriptModel } from "./application";
import { joinAs } from "./colleague";
import { openMatter } from "./matter";

const MEMO = "Generated Documents/Renewal memo v2.md";
const NOTICE = "may be terminated by a 30-day notice in writing from the housing provider to the tenant to quit";
const PLACEHOLDER = "[AUTHORITY NEEDED: notice counts on receipt]";

test("a draft is sent back with its faults, and its missing authority is found after the turn", async () => {
  const page = await mainWindow();
  await openMatter(page);
  await page.getByRole("button", { name: "New chat" }).click();
  await page.getByRole("button", { name: "Skip" }).click();
  const write = (content: string) => ({ tool: "writeFile", input: { path: MEMO, content } });
  // Entries without a role answer the chat itself, and the others name the helper they are meant
  // for. The placeholder in the first entry and in fillPlaceholder is the same constant, so the
  // text to be replaced matches exactly what the draft contains.
  await scriptModel(
    { steps: [write(`# Renewal\n\nNotice is timely. ${PLACEHOLDER}`)] },
    { steps: [{ text: "The memo is ready." }] },
    { role: "deliverable_critic", steps: [{ text: '{"findings": [{"issue": "The memo has no date."}]}' }] },
    { steps: [{ text: "The memo stays a file of its own, as you asked, and it has no date yet." }] },
    {
      role: "citation_resolution",
      steps: [{ tool: "lookupStatute", input: { jurisdiction: "dc", citation: "42-3202" } }],
    },
    {
      role: "citation_resolution",
      steps: [
        {
          tool: "fillPlaceholder",
          input: { placeholder: PLACEHOLDER, citation: "D.C. Code § 42-3202", support: NOTICE },
        },
      ],
    },
    { role: "coverage_check", steps: [{ text: "SUPPORTS" }] },
    { role: "citation_resolution", steps: [{ text: "Resolved 1 of 1; remaining: none." }] },
  );
  const composer = page.getByRole("textbox", { name: "Ask Tolvo" });
  await composer.fill("Write a memo on the renewal.");
  await composer.press("Enter");
  await page.getByText("it has no date yet").waitFor();
  await page.locator('[data-tip="Rename chat"]').filter({ hasText: "Write a memo on the renewal." }).waitFor();
  await page.getByText("the follow-up citation check resolved 1 of 1 citation placeholder.").waitFor();
  await screenshot(page, "draft sent back and completed");
  // count() doesn't wait, so this comes after the waits above, once the turn and its follow-up
  // have both been shown.
  expect(await page.getByText("[Delivery gate]").count()).toBe(0);
});

test("who signs out takes the running turn and its program along", async () => {
  const page = await joinAs("second@firm.example");
  await openMatter(page);
  // From an address with "matters/ab12?section=chats" this takes "ab12".
  const matterId = /matters\/(\w+)/.exec(page.url())?.[1] ?? "";
  // Fifty seconds of sleep keep the program running well past the moment of signing out.
  const sleep = { command: "python3", args: ["-c", "import time; time.sleep(50)"] };
  await scriptModel({ steps: [{ tool: "run", input: sleep }] });
  const updates = await page.evaluate(async (id) => {
    const heard: unknown[] = [];
    const { agent, auth } = globalThis.api;
    agent.onEvent(({ update }) => {
      // A completed turn is noted by its stop reason, so the end of the list tells why the turn
      // ended and not just that it did.
      heard.push(update.type === "completed" ? update.stopReason : update.type);
      // Progress shows that the program has really begun. Signing out isn't awaited, as the
      // listener must not hold up the events that follow.
      if (update.type === "tool-progress") void auth.signOut();
    });
    await agent.start({ conversationId: "left-behind", matterId: id, message: "Compute it." });
    return heard;
  }, matterId);
  expect(updates.slice(-2)).toEqual(["User aborted", "done"]);
});
