/*
 * Pins down how pieces of dictation join: `goOnWith` lowers a piece's first word only where the
 * text before it is still open, and `withBreaks` turns spoken commands into line breaks.
 */
import { expect, test } from "vitest";
import { goOnWith, withBreaks } from "./dictated";

// A lone "A" keeps its capital only behind a word counted by letters, so it stays after "Exhibit"
// and falls after "Whitlock"; "IT" stays because it is all capitals.
test.each([
  ["The alarm in Bay 6", "At page 47 of her deposition.", "at page 47 of her deposition."],
  ["on March 4,", "No, sorry, March 14.", "no, sorry, March 14."],
  ["She never read “the Agreement”", "Because nobody gave it to her.", "because nobody gave it to her."],
  ["The alarm was off.", "The bay thawed.", "The bay thawed."],
  ["The claims are:\n", "The first is for breach.", "The first is for breach."],
  ["", "The bay thawed.", "The bay thawed."],
  ["She wrote to Brightwater, Inc.", "The letter came back.", "The letter came back."],
  ["This is settled,", "In re Smith.", "In re Smith."],
  ["I asked", "Whitlock and Will.", "Whitlock and Will."],
  ["as the", "IT department says.", "IT department says."],
  ["It is Exhibit", "A to her declaration.", "A to her declaration."],
  ["We sent Whitlock", "A letter.", "a letter."],
])("after %j, %j is %j", (before, words, expected) => expect(goOnWith(before, words)).toBe(expected));

// A command needs its capital N and a full stop, a comma or the end behind it, so "New lines"
// stays text.
test.each([
  ["It is late. New paragraph. The roof leaks.", "It is late.\n\nThe roof leaks."],
  ["because nobody told her New line, Sincerely,", "because nobody told her\nSincerely,"],
  ["New paragraph", "\n\n"],
  ["Add a new paragraph. New lines are cheap.", "Add a new paragraph. New lines are cheap."],
])("%j is written as %j", (words, text) => expect(withBreaks(words)).toBe(text));
