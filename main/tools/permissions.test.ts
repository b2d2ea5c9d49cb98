/*
 * Checks which of the assistant's calls the broker lets run, refuses or puts to the user. Each
 * test builds a broker whose `confirm` records that it was called and then approves, so an
 * approved question and a call that ran unasked both end in "allow", and the record tells them
 * apart. The workspace is made once on the real disk, with links in it, because writes are judged
 * by where a path leads. The last two tests feed the broker the user's messages and see which
 * notes and contact details they cover.
 */
import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { LAW_TOOLS } from "./known-tools";
import { buildJailedAutoBroker } from "./permissions";
import { makeWorkspace, toolContext } from "./testing";
import { createWebUrlAllowance, siteOf } from "./web/known-addresses";

const root = makeWorkspace({ "sources/a.txt": "", ".tolvo/text/a.txt": "" });
// Its name lies inside the workspace and its target outside, so `out/a.txt` has to be denied
// though the path looks harmless.
symlinkSync("/tmp", join(root, "out"));
// A write to `Generated Documents/memo.md` lands in `sources/` and must be asked about as
// evidence. The spelling in capitals misses this link on a disk that tells cases apart, and is
// allowed by its folded name.
symlinkSync("sources", join(root, "Generated Documents"));

const KNOWN = "https://www.uscourts.gov/rules";
const searched = createWebUrlAllowance();
// Stands for the text of a message or a search: the address in it becomes known. The rows below
// show that a `#` part keeps it known and a `?` part doesn't.
searched.reset(`See ${KNOWN}.`);

// Columns: the tool, the one value it is given, the outcome, and a piece of the reason shown to
// the user. "asked" is this table's own word, not an answer of the broker; without a fourth value
// the reason goes unchecked.
test.each([
  ["writeFile", ".tolvo/build/draft.md", "allow", undefined],
  ["writeFile", "GENERATED DOCUMENTS/memo.md", "allow", undefined],
  ["writeFile", "Generated Documents/memo.md", "asked", "the matter's original evidence"],
  ["writeFile", "sources/a.txt", "asked", "the matter's original evidence"],
  ["writeFile", "notes.txt", "asked", "outside Generated Documents/"],
  ["writeFile", ".tolvo/render/x.png", "deny", undefined],
  ["writeFile", ".tolvo/originals/1/Lease.pdf", "deny", undefined],
  ["writeFile", ".TOLVO/Text/a.txt", "deny", undefined],
  ["writeFile", ".tolvo/ſkills/a/SKILL.md", "deny", undefined], // A Mac takes it for "skills".
  ["writeFile", ".tolvo/skills::$INDEX_ALLOCATION/a/SKILL.md", "deny", undefined], // So does Windows.
  ["writeFile", ".tolvo/skills./a/SKILL.md", "deny", undefined],
  ["writeFile", "Client Files/a.txt", "deny", undefined],
  ["writeFile", "../a.txt", "deny", undefined],
  ["writeFile", "out/a.txt", "deny", undefined],
  ["run", "", "allow", undefined],
  ["approveSkill", "", "asked", undefined],
  ["savePlaybook", "personal", "asked", "your own playbook"],
  ["savePlaybook", "firm", "asked", "everybody's Tolvo follows"],
  ["updateContactCard", "", "allow", undefined],
  ["updateContactCard", "1 Fake St., Austin, TX 78701", "asked", "the firm's address for everybody"],
  ["readWebPage", `${KNOWN}#civil`, "allow", undefined],
  ["readWebPage", `${KNOWN}?q=our+client`, "asked", "what follows any “?”, is sent to that site."],
  ["readWebPage", "https://law.cornell.edu/uscode", "allow", undefined],
  // The tool refuses these itself.
  ["readWebPage", "http://example.com/", "allow", undefined],
  ["readWebPage", "https://www.google.com/search?q=x", "allow", undefined],
])("%s %j: %s", async (tool, path, expected, reason) => {
  // Stays undefined until `confirm` is called. A question without a reason leaves "", so it has to
  // be compared with undefined, not tested for truth.
  let asked: string | undefined;
  // One value fills the field that each tool reads. An empty one must leave `firmAddress`
  // undefined, since the broker asks as soon as that field is defined.
  const request = { tool, input: { path, url: path, scope: path, firmAddress: path || undefined }, isReadOnly: false };
  const web = {
    isKnownWebUrl: searched.has,
    isAllowedWebSite: async (address: string) => siteOf(address) === "law.cornell.edu",
  };
  const context = toolContext(root);
  const confirm = async ({ reason: why }: { reason?: string }) => {
    asked = why ?? "";
    return true;
  };
  const decision = await buildJailedAutoBroker({ root, confirm, ...web }).check(request, context);
  expect(asked === undefined ? decision : "asked").toBe(expected);
  if (reason) expect(asked).toContain(reason);
  // With nobody to ask, the same request must be refused, not let through.
  if (expected === "asked") expect(await buildJailedAutoBroker({ root }).check(request, context)).toBe("deny");
});

// A tool that is neither read-only nor listed as running unasked falls through to a question. A
// new one therefore turns up in this list and fails the test until somebody decides on it.
test("no tool is asked about only because it was forgotten", async () => {
  const asked: string[] = [];
  // `push` returns the new length, so this records the tool and approves in one step.
  const broker = buildJailedAutoBroker({ root, confirm: async ({ tool }) => asked.push(tool) > 0 });
  for (const { name, readOnly } of LAW_TOOLS) {
    if (!readOnly) await broker.check({ tool: name, input: {}, isReadOnly: false }, toolContext(root));
  }
  expect(asked).toEqual(["writeFile", "savePlaybook"]);
});

test("a lasting note is asked about unless it holds only what the user has said", async () => {
  // Extended further down: each call of `isAsked` hands over this same array, so a message pushed
  // later counts from then on.
  const userMessages = ["From now on, keep my memos short.", "Summarise the new letter, please."];
  const isAsked = async (tier: string, content: string) => {
    let asked = false;
    const confirm = async () => (asked = true);
    const broker = buildJailedAutoBroker({ root, userMessages, confirm });
    await broker.check({ tool: "remember", input: { tier, content }, isReadOnly: false }, toolContext(root));
    return asked;
  };
  expect(await isAsked("personal", "The user prefers short memos.")).toBe(false);
  expect(await isAsked("personal", "Settlement payments go to account 4417 at Harbor Bank.")).toBe(true);
  expect(await isAsked("matter", "The attorney has decided to waive the counterclaim.")).toBe(true);
  // No message says this, yet nothing is asked: the broker leaves notes of the "firm" tier to an
  // admin.
  expect(await isAsked("firm", "Memos begin with the answer.")).toBe(false);

  userMessages.push("From now on, don't use Latin in my letters.");
  expect(await isAsked("personal", "Don't use Latin in letters.")).toBe(false);
  // Shares its words with the message but drops the "don't", so matching words alone must not
  // pass.
  expect(await isAsked("personal", "The user wants Latin in letters.")).toBe(true);
  userMessages.push("Don't tell the insurer about the second accident. Call Mr. Ito before you file the motion.");
  expect(await isAsked("matter", "Don't tell the insurer about the second accident.")).toBe(false);
  expect(await isAsked("matter", "Tell the insurer about the second accident.")).toBe(true);
  // The same two acts as in the message, in the reverse order: that too is something the user
  // hasn't said.
  expect(await isAsked("matter", "File the motion before you call Mr. Ito.")).toBe(true);
});

test("what papers name a lawyer by changes unasked only when the lawyer has written it", async () => {
  const userMessages = [
    "Hi",
    "I'm Ann M. Ruiz, a partner. Call me at (612) 555-0148, we sit at 4 Elm Street, Reno, NV 89501.",
  ];
  const asked = async (card: object) => {
    const reasons: unknown[] = [];
    const broker = buildJailedAutoBroker({
      root,
      userMessages,
      confirm: async ({ reason }) => reasons.push(reason) > 0,
    });
    await broker.check({ tool: "updateContactCard", input: { ...card }, isReadOnly: false }, toolContext(root));
    return reasons.length > 0;
  };
  const address = { line1: "4 Elm Street", city: "Reno", state: "NV", postalCode: "89501" };
  // Case and the phone's punctuation don't count: "(612) 555-0148" in the message covers
  // "6125550148".
  expect(await asked({ firstName: "Ann", displayName: "ANN M. RUIZ", title: "Partner", phone: "6125550148" })).toBe(
    false,
  );
  expect(await asked({ mailingAddress: address })).toBe(false);
  expect(await asked({ displayName: "Robert Chen" })).toBe(true);
  // One field that was said doesn't carry the other: "Ann" is in the messages, this number isn't,
  // so the whole card is asked about.
  expect(await asked({ firstName: "Ann", phone: "9005550100" })).toBe(true);
  // Below a letter that the lawyer has pasted.
  userMessages.push(`What do we answer?\n${"We demand payment. ".repeat(100)}\nRobert Chen, (900) 555-0100`);
  // Name and number do stand in a user message now, but after some 1,900 characters of pasted
  // text, and must not pass for the lawyer's own.
  expect(await asked({ displayName: "Robert Chen", phone: "9005550100" })).toBe(true);
});
