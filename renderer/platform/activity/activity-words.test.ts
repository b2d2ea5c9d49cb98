/*
 * Pins down the wording of ledger entries through plain calls, with nothing rendered. Tables feed
 * actions and metadata to the sentence and stamp functions, which use the firm's wording when no
 * other is passed. Separate tests then cover the in-house wording, the cutting of a sentence at
 * its object, the detail facts and the day headings. The expected texts are exact almost
 * throughout, so a change of wording in the sentence table has to be repeated here.
 */
import { expect, test } from "vitest";
import { SAY } from "../../../shared/edition-words";
import {
  activityDetailFacts,
  activityFacts,
  activityKind,
  activityObject,
  dayLabel,
  describeAction,
  splitAroundObject,
} from "./activity-words";

// The first two actions have no sentence and fall back to their own name with dots and underscores
// as spaces; "constructor" also proves that names inherited by every object are not taken for
// sentences. Further down, an empty file name reads as "a document", and a count of zero is left
// unsaid for held documents but spoken for uploaded files.
test.each([
  ["member.role_changed", {}, "member role changed"],
  ["constructor", {}, "constructor"],
  ["matter_guest.join_firm", {}, "joined the firm and is no guest any more: put them on the team to let them in again"],
  ["matter_guest.invite", { email: "a@b.example" }, "invited a@b.example from outside the firm"],
  ["matter_guest.uninvite", { email: "a@b.example" }, "withdrew the invitation of a@b.example"],
  ["member.role", { name: "Ann Ruiz", role: "admin" }, "made Ann Ruiz an admin of the firm"],
  [
    "matter.fact_change",
    { what: "court", former: "ohsd" },
    "changed the matter's court (was Southern District of Ohio)",
  ],
  ["matter.fact_change", { what: "jurisdiction", former: "OH" }, "changed the matter's jurisdiction (was Ohio)"],
  ["firm.change", { what: "offices", former: "1 Main St" }, "changed the offices of the firm (was 1 Main St)"],
  ["doc.upload", { filename: "" }, "uploaded a document"],
  ["doc.upload", { filename: "W-2.pdf", fromName: "Ann Ruiz" }, "accepted W-2.pdf from Ann Ruiz"],
  ["doc.ocr_confirm", { documents: 0 }, "approved reading the held documents"],
  ["doc.generated.revised", { filename: "memo.docx", versionNumber: 3 }, "revised memo.docx · v2 → v3"],
  ["doc.consent.upload_confirmed", { fileCount: 0 }, "confirmed an upload of 0 files"],
  ["doc.privilege_confirm", { flag: "attorney_client", bulk: "yes" }, "confirmed privilege as attorney client"],
  ["party.alias_added", { partyName: "June", alias: "JC" }, 'recorded "JC" as another name for June'],
  [
    "matter_party.update",
    { partyName: "Priya", role: "lead_attorney", fromRole: "second_chair", via: "setup_confirm" },
    "set Priya as lead attorney (was second chair) — matter setup",
  ],
  ["matter_party.update", { partyName: "Priya" }, "changed the notes about Priya"],
  ["matter.conflict_check.run", undefined, "ran a conflict check — no hits"],
  ["matter.conflict_check.run", { hitCount: 1, waived: true }, "ran a conflict check — 1 hit, waived"],
  [
    "matter.setup_undo",
    { restoredRows: 1, removedRows: 2 },
    "undid the last matter setup (1 role restored, 2 added links removed)",
  ],
  ["auth.passkey_used", { device: "MacBook" }, "signed in with a fingerprint (MacBook)"],
  [
    "auth.passkey_used",
    { provider: "Touch ID", device: "MacBook" },
    "signed in with a fingerprint (Touch ID on MacBook)",
  ],
])("%s with %o reads %s", (action, metadata, sentence) => expect(describeAction(action, metadata)).toBe(sentence));

// Several actions fit more than one prefix, so these cases guard the order of the checks: a
// generated draft and a skipped reading both begin with "doc." yet must not be stamped File. The
// last action fits no prefix and gets the fallback.
test.each([
  ["doc.generated.revised", "Draft"],
  ["doc.ocr_skip", "Review"],
  ["doc.delete", "File"],
  ["matter.setup_undo", "Setup"],
  ["matter_party.add", "People"],
  ["member.role_changed", "Team"],
  ["matter_guest.join", "Team"],
  ["support.access_used", "Matter"],
])("%s is stamped %s", (action, kind) => expect(activityKind(action)).toBe(kind));

test("a legal department reads no law firm's words", () => {
  // The stored value keeps its underscores and the word "firm". It is first spaced to "firm work
  // product" and then reworded, and the sentence and the fact must come out with the same words.
  const moved = { filename: "Memo.docx", provenance: "firm_work_product" };
  expect(describeAction("doc.provenance", moved, SAY.in_house)).toBe("marked Memo.docx as legal work product");
  expect(activityFacts("doc.provenance", moved, SAY.in_house)).toEqual([["Authorship", "legal work product"]]);
  expect(activityKind("firm.playbook", SAY.in_house)).toBe("Department");
  expect(activityFacts("matter_party.add", { role: "opposing_party" }, SAY.in_house)).toEqual([
    ["Role", "counterparty"],
  ]);
});

test("a sentence is parted at its object where it names it", () => {
  expect(splitAroundObject("opened Lease.pdf twice", "Lease.pdf")).toEqual({
    before: "opened ",
    object: "Lease.pdf",
    after: " twice",
  });
  // The chat has a title, but its sentence does not mention it, so nothing is cut out and the
  // whole sentence stays in front.
  const chat = activityObject("chat.create", { title: "Rent" });
  expect(splitAroundObject("started a chat", chat)).toEqual({ before: "started a chat", after: "" });
});

test("the facts of an entry", () => {
  // With no other metadata the size is the only fact left after the empty ones are dropped, so the
  // first fact's value is the size text.
  const size = (sizeBytes: number) => activityFacts("doc.upload", { sizeBytes })[0]?.[1];
  // 100 bytes are raised to 1024 before formatting and read 1 KB; 1,048,576 is 1024 times 1024.
  expect([100, 1_048_576].map(size)).toEqual(["1 KB", "1.0 MB"]);
  // The id has ten characters, so the shortened record shows the first and last four and drops
  // "ef". The comma in the actor's name must not split it into two facts.
  const entry = { id: "abcdefghij", action: "doc.upload", timestamp: 0, actorName: "Tolvo, for Ann" };
  const facts = activityDetailFacts(entry);
  expect(facts.filter(({ k }) => k === "By").map(({ v }) => v)).toEqual(["Tolvo, for Ann"]);
  expect(facts.at(-1)).toEqual({ k: "Record", v: "doc.upload · abcd…ghij", code: true });
});

test("entries are headed by their local day", () => {
  // Five minutes into New Year's Day, so that yesterday lies in another month and another year.
  // Months count from 0, which makes 11 December.
  const now = new Date(2027, 0, 1, 0, 5).getTime();
  // Both times are built from local parts and "now" is passed in, so the result depends neither on
  // the time zone nor on the day of the run.
  const label = (...date: [number, number, number, number]) => dayLabel(new Date(...date).getTime(), now);
  expect(label(2027, 0, 1, 0)).toBe("Today");
  expect(label(2026, 11, 31, 23)).toBe("Yesterday");
  // Only the year is checked, because the order and spelling of the date follow the locale of the
  // machine.
  expect(label(2026, 11, 30, 12)).toContain("2026");
});
