/*
 * Follows research that starts outside a matter. The first test drops files, lets the scripted
 * model write a letter and build a Word document, then moves the chat to a matter and opens both
 * papers there. The second asks twice from the palette, the second time with a chat already open.
 * The third holds back the messages of the sync socket to see that a waiting question stays
 * visible and ends up as one chat. Each test that needs an answer scripts it before asking.
 */
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { openWindow, scriptModel } from "./application";

const LETTER = "Letter about the elevator.md";
const SPEC = ".tolvo/build/list.json";
/**
 * The content the build script reads. Its sentence is looked for in the finished document at the
 * end of the first test, so the two have to agree.
 */
const LIST = JSON.stringify({ blocks: [{ type: "paragraph", text: "The elevator stood still on May 3." }] });
/**
 * In order: the script, the file it reads and the document it is to write. The model first has to
 * write the second one.
 */
const BUILD = [".tolvo/skills/docx/make_docx.py", SPEC, "Generated Documents/List of failures.docx"];

test("research begins without a matter, with dropped files, and moves to one with what was drafted", async () => {
  const page = await openWindow("/desk");
  const composer = page.getByRole("textbox", { name: "Ask Tolvo" });
  // Either an empty list or a list with chats will do, since earlier runs may have left some.
  await page
    .getByText("No chats yet")
    .or(page.getByRole("heading", { name: "Today" }))
    .waitFor();
  // A DataTransfer can only be made inside the browser, so the page builds it and the test passes
  // on a handle.
  const dropped = await page.evaluateHandle(() => {
    const data = new DataTransfer();
    for (const name of ["Office lease.txt", "Notice.txt", "desktop.ini", "Rent.csv"]) {
      data.items.add(new File([`What ${name} says about the elevator.`], name));
    }
    return data;
  });
  await page.dispatchEvent("main", "drop", { dataTransfer: dropped });
  // Waiting for the last of the dropped names comes first, because count() takes what is there at
  // that moment. Four files were dropped and three may be listed.
  await page.getByRole("button", { name: "Remove Rent.csv" }).waitFor();
  expect(await page.getByRole("button", { name: /^Remove / }).count()).toBe(3);
  await expectAccessible(page);

  // Each entry answers one call of the model: the letter, the skill, the list, the build and the
  // closing words. The list has to be written before the program runs that reads it.
  await scriptModel(
    { steps: [{ tool: "writeFile", input: { path: `Generated Documents/${LETTER}`, content: "Dear Ms. Kessler:" } }] },
    { steps: [{ tool: "useSkill", input: { name: "docx" } }] },
    { steps: [{ tool: "writeFile", input: { path: SPEC, content: LIST } }] },
    { steps: [{ tool: "run", input: { command: "python3", args: BUILD } }] },
    { steps: [{ text: "The letter asks for a date." }] },
  );
  await composer.fill("Write to the landlord about the elevator.");
  await composer.press("Enter");
  await page.getByText("The letter asks for a date.").waitFor();
  await page.getByRole("button", { name: "Office lease.txt" }).click();
  await page.getByText("What Office lease.txt says about the elevator.").waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: /^Letter about the elevator Document/ }).click();
  await page.getByText("Dear Ms. Kessler:").waitFor();
  await expectAccessible(page);
  await page.keyboard.press("Escape");

  await page.getByRole("button", { name: "Move to matter" }).click();
  const dialog = page.getByRole("dialog");
  // The wording fits one file or several. The attached lease must be named among those that stay
  // behind.
  await dialog
    .getByText(/^The files? you attached stays? on your computer and won’t move: .*Office lease\.txt/)
    .waitFor();
  await dialog.getByRole("combobox", { name: "Client" }).fill("Brightwater");
  await page.getByRole("option", { name: /^Brightwater/ }).click();
  await expectAccessible(page);
  await dialog.getByRole("button", { name: "Move to matter" }).click();
  await page.waitForURL(/#\/matters\//);
  await page.getByText("The letter asks for a date.").waitFor();
  // The same card is opened as before the move, now under the matter's address, to show that the
  // draft came along with its text.
  await page.getByRole("button", { name: /^Letter about the elevator Document/ }).click();
  await page.getByRole("heading", { name: /^Letter about the elevator.*md$/ }).waitFor();
  await page.getByText("Dear Ms. Kessler:").waitFor();
  await page.keyboard.press("Escape");
  // As one that was written in the matter.
  await page.getByRole("button", { name: /^List of failures Document/ }).click();
  await page.locator(".tde-editor p", { hasText: "The elevator stood still" }).waitFor();
});

test("a question from the palette begins research, also where another chat is open", async () => {
  const page = await openWindow("/today");
  await page.getByRole("heading", { name: /^Good / }).waitFor();
  // The second question is asked while the chat of the first is open, and must get a chat of its
  // own with its own heading.
  for (const question of ["Is notice by e-mail enough?", "And by courier?"]) {
    await scriptModel({ steps: [{ text: `Answer to: ${question}` }] });
    await page.keyboard.press("Control+k");
    await page.getByRole("textbox", { name: "Ask Tolvo, or find a matter" }).fill(question);
    await page.keyboard.press("Enter");
    await page.getByText(`Answer to: ${question}`).waitFor();
    await page.getByRole("heading", { name: question }).waitFor();
  }
  await page.getByRole("button", { name: "Research" }).last().click();
  // Both must be in the list, which shows that the second question didn't go into the first chat.
  for (const name of ["And by courier?", "Is notice by e-mail enough?"]) {
    await page.getByRole("button", { name, exact: true }).first().waitFor();
  }
});

test("a question stays in sight while the network holds it up, and is asked once", async () => {
  const page = await openWindow("/desk");
  // Undefined lets messages through; a list holds them back in the order in which they came.
  let held: (() => void)[] | undefined;
  // Only what the page sends is held. Messages from the server pass on their own, as no handler is
  // set for that side.
  await page.routeWebSocket(/\/sync/, (socket) => {
    const server = socket.connectToServer();
    socket.onMessage((message) => (held ? held.push(() => server.send(message)) : server.send(message)));
  });
  // A route takes hold only of sockets that are opened after it was set, so the page has to
  // connect again.
  await page.reload();
  const composer = page.getByRole("textbox", { name: "Ask Tolvo" });
  const question = "Does a holiday count?";
  await composer.fill(question);
  await page.getByRole("button", { name: "New chat" }).waitFor();
  // Holding begins after the page has loaded and the text is typed, so the reload itself isn't
  // stalled.
  held = [];
  await composer.press("Enter");
  await page.getByText(`Sending “${question}”`).waitFor();
  // The list is put aside and holding ended before anything is sent. The loop runs without a
  // pause, so no newer message can slip in between the held ones.
  const late = held;
  held = undefined;
  for (const send of late) send();
  await page.getByRole("heading", { name: question }).waitFor();
  await page.getByText(`Sending “${question}”`).waitFor({ state: "detached" });
  // One row means that the wait didn't lead to the question being sent twice.
  await expect.poll(() => page.locator("[data-thread-row]").filter({ hasText: question }).count()).toBe(1);
});
