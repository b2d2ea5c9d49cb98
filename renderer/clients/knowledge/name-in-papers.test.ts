/*
 * Pins down the wording and decisions of three small functions around a client's record, and the
 * choices offered for a stored value. All are called directly with plain values, with no rendering
 * or backend.
 */
import { expect, test } from "vitest";
import { siteLine } from "../../knowledge/websites/site-reading";
import { checkEdit } from "./check-edited-value";
import { withStored, writtenAs } from "./name-in-papers";

// The article follows the sound: Utah begins with a vowel letter but takes “a”. Without a state
// there is no line at all, rather than half of one.
test.each([
  ["Ohio", "Hartwell, an Ohio trust"],
  ["Delaware", "Hartwell, a Delaware trust"],
  ["Utah", "Hartwell, a Utah trust"],
  ["U.S. Virgin Islands", "Hartwell, a U.S. Virgin Islands trust"],
  ["", undefined],
])("a client organized in %s", (state, line) => {
  expect(writtenAs({ name: "Hartwell", legalForm: "trust", stateOfOrganization: state })).toBe(line);
});

test("a stored choice that the list does not know stands first", () => {
  expect(withStored(["trust"], "bank")).toEqual(["bank", "trust"]);
  expect(withStored(["trust"], "trust")).toEqual(["trust"]);
});

const site = {
  url: "https://A.example",
  state: "ready" as const,
  runDone: 0,
  runTotal: 0,
  pageCount: 1,
  skippedPages: 0,
};
test.each([
  [{}, "1 page read, kept updated"],
  [{ pageCount: 4, skippedPages: 2 }, "4 pages read, kept updated, 2 left out (text aimed at an AI)"],
  [{ pageCount: 0 }, "Could not be read"],
  [{ state: "reading" as const, runTotal: 9, runDone: 3 }, "Being read: 3 of 9 pages"],
  [{ url: "https://other.example" }, "Waiting to be read"],
])("%o reads %s", (more, line) => {
  expect(siteLine({ url: "https://a.example/" }, [{ ...site, ...more }])).toBe(line);
});

/**
 * `value` is what is stored now, while `from` in each edit is what the writer began with. In the
 * colleague's row the text equals `from`, so nothing is saved although the stored value has
 * changed.
 */
const field = { value: "old", required: false, kind: "text" as const };
test.each([
  ["only blanks differ", { text: " old ", from: "old" }, field, { step: "leave" }],
  ["a colleague wrote meanwhile", { text: "old", from: "old" }, { ...field, value: "newer" }, { step: "leave" }],
  ["emptied", { text: " ", from: "old" }, field, { step: "save", text: "" }],
  ["emptied, but needed", { text: "", from: "old" }, { ...field, required: true }, { step: "leave" }],
  ["an address", { text: "a@b.c", from: "old" }, { ...field, kind: "email" as const }, { step: "save", text: "a@b.c" }],
  ["emptied address", { text: "", from: "old" }, { ...field, kind: "email" as const }, { step: "save", text: "" }],
])("%s", (_, edit, place, result) => expect(checkEdit(edit, place)).toEqual(result));

// Each breaks one part of an address: no dot after the @, a blank, nothing before the @, two of
// them, or a dot at the edge of the domain.
test.each(["a@b", "a b@c.de", "@b.c", "a@b@c.de", "a@.c", "a@b."])("%s is no address", (text) => {
  expect(checkEdit({ text, from: "" }, { ...field, kind: "email" }).step).toBe("refuse");
});
