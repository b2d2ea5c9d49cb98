/*
 * Plays conversations with a scripted model and judges them by what the chat shows. Replies are
 * queued with scriptModel before the message that will use them, and they are taken in turn, so
 * their order is the plot of each test. A reply that calls a tool stops for the user, and the next
 * reply follows once that is settled. The last test brings in a second person through joinAs and
 * moves between two windows on one chat.
 */
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { PATIENCE_MS, screenshot, scriptModel } from "./application";
import { joinAs } from "./colleague";
import { ask, composer, goTo, openMatter, thread } from "./matter";

/**
 * Builds one question for the askUser tool. What is in more comes last, so it can add a kind or a
 * prefill and also override multiSelect. With no labels there are no options, and the answer is
 * typed.
 */
const question = (text: string, labels: string[], more: object = {}) => ({
  question: text,
  header: "Detail",
  multiSelect: false,
  options: labels.map((label) => ({ label, description: `What ${label} means` })),
  ...more,
});

test("the assistant asks, is answered in every form, and takes no for an answer", async () => {
  const page = await openMatter();
  const questions = [
    question("Which claims?", ["Notice", "Costs"], { multiSelect: true }),
    question("Serve where?", ["On file (Recommended)", "Elsewhere"], { kind: "address" }),
    question("Their lawyer's phone number?", [], { prefill: "2125550123" }),
  ];
  // One message uses up these five replies: three rounds of questions, a file to be written, which
  // needs permission, and the closing words.
  await scriptModel(
    { steps: [{ text: "Some details first." }, { tool: "askUser", input: { questions } }] },
    { steps: [{ tool: "askUser", input: { questions: [question("Which court?", ["State", "Federal"])] } }] },
    { steps: [{ tool: "askUser", input: { questions: [question("Anything else?", [])] } }] },
    { steps: [{ tool: "writeFile", input: { path: "Plan.md", content: "Serve it." } }] },
    { steps: [{ text: "All clear." }] },
  );
  await ask(page, "Draft the notice.");
  await page.getByRole("button", { name: /^Notice/ }).click();
  await page.getByRole("button", { name: /^Costs/ }).click();
  await expectAccessible(page);
  await page.getByRole("button", { name: "Next" }).click();
  await page.getByRole("button", { name: /^Elsewhere/ }).click();
  await page.getByRole("textbox", { name: "Street address" }).fill("1 Main St");

  // Reloads with the address half filled: the card must come back at the same question with the
  // street still in it.
  await page.reload();
  expect(await page.getByRole("textbox", { name: "Street address" }).inputValue()).toBe("1 Main St");
  await page.getByRole("textbox", { name: "City" }).fill("Albany");
  await page.getByRole("button", { name: "Next" }).click();
  await screenshot(page, "chat question");
  // The phone number is already filled in from the prefill, so Enter alone sends it; 2125550123 is
  // then shown as +1 (212) 555-0123.
  await page.keyboard.press("Enter");
  await page.getByText("+1 (212) 555-0123").waitFor();
  await page.getByRole("button", { name: /^Federal/ }).click();
  await page.getByRole("button", { name: "Skip" }).click();
  const permission = page.getByRole("dialog", { name: "Tolvo is asking for permission" });
  await permission.waitFor();
  // The request for permission is still open here and has to outlive the reload, or the answer
  // could not go on.
  await page.reload();
  await permission.waitFor();
  await expectAccessible(page);
  await page.getByRole("button", { name: "Deny" }).click();
  await page.getByText("All clear.").waitFor();
  // The first message is the user's. The questions and their answers all stand in the second one,
  // although the model replied five times.
  const [, answer = ""] = await thread(page);
  // Several choices are joined with a comma, a typed address follows its option after a dash, and
  // the skipped question leaves a line of its own.
  for (const line of ["Notice, Costs", "Elsewhere — 1 Main St", "Detail Federal", "Question went unanswered"]) {
    expect(answer).toContain(line);
  }

  const name = page.locator('[data-tip="Rename chat"]');
  await name.click();
  await page.getByRole("textbox", { name: "Name of the chat" }).fill("Notice and court");
  await page.keyboard.press("Enter");
  await name.filter({ hasText: "Notice and court" }).waitFor();
});

test("a failed answer can be tried again, a question changed, and an answer taken along", async () => {
  const page = await openMatter();
  // The copied text is read back from the clipboard further down, which the browser refuses
  // without this permission.
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
  // In HTTP, 413 means that the request is too large; the chat turns it into the advice about page
  // images.
  await scriptModel({ steps: [{ status: 413 }] }, { steps: [{ status: 413 }] });
  await ask(page, "What does the lease say?");
  await page.getByText("This chat is carrying too many page images").waitFor();
  await expectAccessible(page);
  await page.getByRole("button", { name: "Report this issue" }).click();
  await page.getByRole("button", { name: "Submit" }).click();
  await page.getByRole("button", { name: "Reported — thank you" }).waitFor();
  await page.getByRole("button", { name: "Share feedback" }).click();
  await page.getByRole("button", { name: "Report a bug" }).click();
  await page.getByRole("img", { name: "Screenshot that will be attached" }).waitFor();
  await page.getByRole("button", { name: "Submit" }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });

  const reply =
    "Notice was late [Retail Lease Agreement.pdf p. 2]; see *Bailey v. Drexel Furniture Co.*, 259 U.S. 20 (1922).";
  await scriptModel({ steps: [{ text: reply }] });
  await page.getByRole("button", { name: "Try again" }).click();
  await page.getByRole("button", { name: "Copy", exact: true }).click();
  await page.getByRole("button", { name: "Copied" }).waitFor();
  // The button puts two forms on the clipboard: plain text with the asterisks as the model wrote
  // them, and HTML in which they have become emphasis.
  const copied = await page.evaluate(async () => {
    const [item] = await navigator.clipboard.read();
    const read = async (type: string) => (await item?.getType(type))?.text();
    return { html: await read("text/html"), text: await read("text/plain") };
  });
  expect(copied.text).toBe(reply);
  expect(copied.html).toContain("see <span><em>Bailey v. Drexel Furniture Co.</em>, 259 U.S. 20 (1922)</span>.");

  await page
    .getByRole("button", { name: /^Bailey/ })
    .first()
    .click();
  await page.getByText("delivered the opinion of the Court").waitFor();
  await expectAccessible(page);
  await page.keyboard.press("Escape");

  await scriptModel({ steps: [{ text: "Then the deposit rises." }] });
  await page.getByText("What does the lease say?").last().hover();
  await page
    .getByRole("button", { name: /^Edit and restart/ })
    .last()
    .click();
  await page.getByRole("textbox", { name: "Your message" }).fill("What of the deposit?");
  await page.getByRole("button", { name: "Save & restart" }).click();
  await page.getByText("Then the deposit rises.").waitFor();
  // The last two messages are the changed question and its new answer.
  expect((await thread(page)).slice(-2).join()).toContain("What of the deposit?");
  await page.locator('[data-tip="Rename chat"]').filter({ hasText: "What of the deposit?" }).waitFor();
  // Restarting drops what followed the old question, so the citation from the earlier reply must
  // be gone from the thread.
  expect((await thread(page)).join()).not.toContain("259 U.S. 20");
});

test("neither a field that is written in nor the head of a question scrolls away under a growing answer", async () => {
  const page = await openMatter();
  // With 120 paragraphs the answer is still growing while the field is open, which is what could
  // push it away.
  const text = Array.from({ length: 120 }, (_, line) => `Line ${line + 1}. Notice counts on receipt.`).join("\n\n");
  await scriptModel({ steps: [{ text }] });
  await ask(page, "When does it count?");
  await page.getByText("Line 2.").last().waitFor();
  await page.getByText("When does it count?").last().hover();
  const edit = page.getByRole("button", { name: /^Edit and restart/ });
  await edit.last().click();
  const field = page.getByRole("textbox", { name: "Your message" });
  const before = await field.boundingBox();
  await page.getByText("Line 40.").last().waitFor();
  // A precision of -1 allows a difference of less than 5 pixels, half of ten, so small shifts in
  // layout pass but a scroll does not.
  expect((await field.boundingBox())?.y).toBeCloseTo(before?.y ?? 0, -1);

  // Fourteen options make a card so tall that following its lower end could move the question out
  // of sight.
  const labels = Array.from({ length: 14 }, (_, place) => `Claim ${place + 1}`);
  await scriptModel({ steps: [{ tool: "askUser", input: { questions: [question("Which claims?", labels)] } }] });
  await field.fill("Draft it.");
  await page.getByRole("button", { name: "Save & restart" }).click();
  const card = page.getByRole("region", { name: "Tolvo is asking" });
  await card.getByText("Which claims?").waitFor();
  // The upper edge must come to rest more than 50 pixels below the top of the page; it is polled
  // because scrolling takes a moment.
  await expect.poll(async () => (await card.boundingBox())?.y).toBeGreaterThan(50);
  await card.getByRole("button", { name: "Skip" }).click();
});

test("who writes while a colleague is being answered is answered next", async () => {
  const other = await openMatter(await joinAs("paralegal@firm.example"));
  const page = await openMatter();
  // The pause holds the first answer open so that the colleague can write during it. The exact
  // match on "First." below fits only while that piece stands alone.
  await scriptModel({ steps: [{ text: "First. " }, { wait: 3000 }, { text: "Still first." }] });
  await ask(page, "Mine comes first.");
  await other.getByText("Mine comes first.").first().click();
  await other.getByText("First.", { exact: true }).waitFor();
  await scriptModel({ steps: [{ text: "Both are answered." }] });
  await ask(other, "And mine?");
  await other.getByText("Both are answered.").waitFor();
  expect(await composer(other).inputValue()).toBe("");
  // The question was handed on from a queue, and must not be left in the chat twice.
  expect((await thread(page)).filter((message) => message.includes("And mine?"))).toHaveLength(1);

  // With nobody there to hand them on, two questions are answered one after the other.
  await scriptModel(
    { steps: [{ text: "Slowly. " }, { wait: PATIENCE_MS }] },
    { steps: [{ text: "One." }] },
    { steps: [{ text: "Two." }] },
  );
  await ask(page, "Once more.");
  await other.getByText("Slowly.").waitFor();
  await goTo(page, "#/team");
  // Once the composer is gone, the first window has really left the chat, and the questions below
  // are queued without it.
  await composer(page).waitFor({ state: "detached" });
  for (const text of ["The first of two?", "The second of two?"]) {
    await ask(other, text);
    // Each question must be seen in the thread before the next is sent, which settles their order.
    await other.locator("[data-thread-row]").getByText(text).waitFor();
  }
  // Only now, for a question that finds the chat free begins an answer, and the next one goes into that.
  const chatId = new URLSearchParams(new URL(other.url()).hash.split("?")[1]).get("chat") ?? "";
  // Ends the slow answer, whose scripted wait would otherwise last as long as the patience of the
  // tests, and so frees the chat for the queue.
  await page.evaluate((chat) => globalThis.api.agent.cancel(chat), chatId);
  await other.getByText("Two.", { exact: true }).waitFor();
  // The last four messages must alternate: question, "One.", question, "Two.". The s flag lets the
  // pattern run across line breaks.
  expect((await thread(other)).slice(-4).join()).toMatch(/first of two.*One\..*second of two.*Two\./s);

  // What a colleague writes takes no half-filled question card away: it waits for the answer.
  await openMatter(page);
  await goTo(page, new URL(other.url()).hash);
  await scriptModel(
    { steps: [{ tool: "askUser", input: { questions: [question("Whose signature?", [])] } }] },
    { steps: [{ text: "Signed and served." }] },
    { steps: [{ text: "Served too." }] },
  );
  await ask(page, "Sign it.");
  await page.getByRole("textbox", { name: "Whose signature?" }).fill("Ann");
  await ask(other, "And serve it.");
  await page.getByText("And serve it.").waitFor();
  // The name is completed only after the colleague's message has arrived, which shows that the
  // card is still there and can be written in.
  await page.getByRole("textbox", { name: "Whose signature?" }).fill("Ann Hartwell");
  await page.keyboard.press("Enter");
  await page.getByText("Ann Hartwell").waitFor();
  // Either reply will do, and first() is needed because a locator that matches both would be
  // rejected.
  await other
    .getByText(/Served too\.|Signed and served\./)
    .first()
    .waitFor();
});
