/*
 * Plays one conflict in both orders: a colleague's removal of a caption meets a name typed into
 * it. First the removal arrives while the typing is unsent, then the removal is mapped over typing
 * that came before it.
 */
import { getSchema } from "@tiptap/core";
import { EditorState } from "@tiptap/pm/state";
import { type ReplaceStep, Transform } from "@tiptap/pm/transform";
import { collab, receiveTransaction } from "prosemirror-collab";
import { expect, test } from "vitest";
import { recordStep } from "../../../shared/editor/record-step";
import { documentExtensions } from "../../../shared/editor/schema";
import "./undo-and-rebase";
import { putBack, swallowedWords } from "./words-in-deleted-text";

test("a name typed into a caption outlives its removal by a colleague, whoever comes first", () => {
  const data = { court: ["COURT"], first: { names: ["ANN"], label: "Plaintiff" } };
  const caption = { type: "courtCaption", attrs: { data } };
  // As in a window, where each editor makes its own.
  const doc = getSchema(documentExtensions()).nodeFromJSON({ type: "doc", content: [caption, { type: "paragraph" }] });
  const removed = new Transform(doc).delete(0, 1);
  const step = recordStep(0, data, { ...data, first: { ...data.first, names: ["ANN AND SONS"] } });
  if (!step) throw new Error("Nothing was typed.");

  const start = EditorState.create({ doc, plugins: [collab({ version: 0, clientID: "own" })] });
  const typing = start.apply(start.tr.step(step));
  const received = receiveTransaction(typing, removed.steps, ["other"], { mapSelectionBackward: true });
  // Of "ANN AND SONS" only the last two words are new against "ANN", so the name that was there
  // before doesn't come back.
  const words = swallowedWords(received, [step]);
  expect(words).toMatchObject([{ text: "AND SONS" }]);
  // No inline content surrounds the place where the caption stood, so the words return as a
  // paragraph.
  expect(putBack(typing.apply(received).tr, words).doc.textContent).toBe("AND SONS");

  const [removal] = removed.steps as [ReplaceStep];
  // The typing lies at position 0, within the removed range 0 to 1, so the patched `map` leaves
  // the removal out.
  expect(removal.map(new Transform(doc).step(step).mapping)).toBeNull();
});
