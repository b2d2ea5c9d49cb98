/*
 * Pins down the wording and the small decisions behind a chat thread by calling plain functions;
 * no component is rendered. Two builders, step and said, make the content blocks that the summary,
 * grouping and text tests feed in. The other tests write out messages, scroll positions or errors
 * as tables of input and expected result. No state is shared between tests, so their order doesn't
 * matter.
 */
import { describe, expect, test } from "vitest";
import type { ContentBlock } from "../../../shared/chat";
import { splitAttachedTail } from "../message/attached-files";
import { titleFromFilename } from "../message/document-card";
import { groupBlocks } from "../message/message-groups";
import { answerText, type ChatMessage, progressLines } from "../message/message-text";
import { summarizeSteps } from "../message/step-summary";
import { friendlyError, stopNote } from "../message/stop-reasons";
import { whyNotSaved } from "../message/why-not-saved";
import { labelForTool } from "../turn/tool-labels";
import type { StepBlock } from "../turn/turn-state";
import { followAfterScroll, newMessageRearms, showJumpControl, wheelReleases } from "./scroll-follow";
import { textToRetry } from "./shown-messages";

/**
 * The id defaults to the tool's name, which lets tests predict keys such as “steps:run”. Fields in
 * more are spread last and win, so steps of the same tool can be given ids of their own.
 */
const step = (toolName: string, more: Partial<StepBlock> = {}): StepBlock => {
  return { type: "tool_call", id: toolName, toolName, label: "", status: "done", ...more };
};
const said = (text: string): ContentBlock => ({ type: "text", text });

// In the last row no tool belongs to a named kind, so nothing comes before the phrase and it reads
// without “more”.
test.each([
  [["readDocument", "viewDocument", "search"], "Read 2 documents and searched the file"],
  [["findCase", "webSearch", "remember"], "Researched the law, searched the web and took one more step"],
  [["remember", "savePlaybook"], "Took 2 steps"],
])("%j reads as one line", (tools, line) => expect(summarizeSteps(tools.map((tool) => step(tool)))).toBe(line));

test("documents are counted, not looks at them, and patterns are left out", () => {
  const looks = ["Reading Lease.pdf", "Viewing Lease.pdf page by page", "Reading Notice.pdf (extracted text)"];
  // The label doubles as id, as three steps of one tool would otherwise share the id readDocument.
  const reads = looks.map((label) => step("readDocument", { id: label, label }));
  expect(summarizeSteps([...reads, step("search", { label: "Searching “\\b(rent|lease)”" })])).toBe(
    "Read 2 documents and searched the file",
  );
});

test("what the assistant reads for itself is no document", () => {
  const paths = ["sources/Lease.pdf", ".tolvo/skills/court-filing/parts.md"];
  // The label comes from labelForTool instead of being written out, so this test also depends on
  // the wording of that module.
  const reads = paths.map((path) => step("readFile", { label: labelForTool("readFile", { path }) }));
  expect(summarizeSteps(reads)).toBe("Read a document and took one more step");
});

test("steps that did not work are counted apart", () => {
  expect(summarizeSteps([step("readFile", { status: "error" }), step("search", { label: "Searching “rent”" })])).toBe(
    "Searched the file for “rent” · 1 step did not work",
  );
});

test("a message falls into runs of text and steps, parted by what stands alone", () => {
  // The first two texts share one group. The step with a memoryProposalId stands alone and so
  // parts run from search, which would otherwise be neighbours in one group.
  const blocks = [said("a"), said("b"), step("run"), step("remember", { memoryProposalId: "m" }), step("search")];
  const groups = groupBlocks([...blocks, step("askUser"), { type: "document", path: "p", filename: "f" }]);
  expect(groups.map((group) => group.key)).toEqual([
    "text:0",
    "steps:run",
    "memory:m",
    "steps:search",
    "question:askUser",
    "document:p",
  ]);
});

test("the words before each step are progress, those after the last are the answer", () => {
  // “Found ” and “it.” have no step between them, so they make one progress line, joined by a
  // blank line with the trailing space kept. “No.” follows the last step and is the answer. In the
  // last check no text follows the step, and the text before it serves instead.
  const content = [said("Looking."), step("run"), step("run"), said("Found "), said("it."), step("run"), said("No.")];
  expect(progressLines(content)).toEqual(["Looking.", "Found \n\nit."]);
  expect(answerText(content)).toBe("No.");
  expect(answerText([said("Only this."), step("run")])).toBe("Only this.");
});

test("a colleague's question that the viewer tries again stays the colleague's", () => {
  const question = { role: "user", content: "Save my number.", authorUserId: "priya", authorName: "Priya" };
  // The cast allows messages with just the fields that matter here. The failed reply has to come
  // last, directly after the question, because textToRetry looks at the last two messages.
  const messages = [question, { role: "assistant", status: "error", content: [] }] as unknown as ChatMessage[];
  expect(textToRetry(messages, "priya")).toBe("Save my number.");
  // Ada is not the author, so the text is marked as Priya's; above, viewer and author are the same
  // and it stays bare.
  expect(textToRetry(messages, "ada")).toBe("Priya (a teammate on this matter): Save my number.");
});

test("attached files are told apart by their folder, not by commas", () => {
  // The second name holds a comma itself. Splitting at commas would give three files, whereas the
  // folder before each name marks where one begins.
  const note = "[Attached files for this question — read with your document tools: sources/a.pdf, sources/b, c.pdf]";
  expect(splitAttachedTail(`Compare these.\n\n${note}`)).toEqual({
    body: "Compare these.",
    files: ["a.pdf", "b, c.pdf"],
  });
});

describe("following the newest words", () => {
  // The end lies at a scrollTop of 1500, that is 2000 less 500, so the distance from it is 1500
  // less the given value.
  const at = (scrollTop: number) => ({ scrollTop, clientHeight: 500, scrollHeight: 2000 });
  // The first row moves up by 10 and ends 10 from the bottom, more than the 1 allowed, so
  // following stops. The second moves down but is still 300 away. The third stops 6 away, within
  // the 8 that count as the end. The fourth also moves up by 10, yet lands exactly on the end and
  // goes on following.
  test.each([
    ["a step up lets go", true, 1500, at(1490), false],
    ["reading on above does not catch", false, 1000, at(1200), false],
    ["coming back to the end does", false, 1400, at(1494), true],
    ["content that shrinks under the end keeps it", true, 1510, at(1500), true],
  ])("%s", (_, isFollowing, previousTop, box, follows) => {
    expect(followAfterScroll(isFollowing, previousTop, box)).toBe(follows);
  });
  test("only a reader far up is offered the way back", () => {
    // The distances are 200, 50 and 1500 against a threshold of 80; the last reader is far up but
    // still following, so nothing is offered.
    expect([showJumpControl(false, at(1300)), showJumpControl(false, at(1450)), showJumpControl(true, at(0))]).toEqual([
      true,
      false,
      false,
    ]);
    // An upward wheel lets go if there is something above to scroll to; at the very top, or
    // downwards, it doesn't.
    expect([wheelReleases(-10, at(0)), wheelReleases(-10, at(5)), wheelReleases(10, at(5))]).toEqual([
      false,
      true,
      false,
    ]);
  });
  test("one's own message brings the end into view, a colleague's does not", () => {
    expect(newMessageRearms("user", "me", "me")).toBe(true);
    expect(newMessageRearms("user", "them", "me")).toBe(false);
    // Fails on the role, before the missing author is looked at.
    expect(newMessageRearms("assistant", undefined, "me")).toBe(false);
  });
});

// Rows without content get the empty string, since each row is spread over that default. The
// content matters: a runaway or truncated turn with text of its own gets no further note, and a
// refusal is worded differently once some text stands.
test.each([
  [{ status: "complete", stopReason: "end_turn" }, undefined],
  [{ status: "complete", stopReason: "doc_quality_heal_receipt", autoContinued: true }, undefined],
  [{ status: "complete", stopReason: "Stopped by user", autoContinued: true }, "Continued automatically below."],
  [{ status: "streaming", stopReason: "Stopped by user" }, undefined],
  [{ status: "complete", stopReason: "Stopped: odd" }, "This turn ended early — send a follow-up to continue."],
  [{ status: "complete", stopReason: "runaway_step", content: "It went off track." }, undefined],
  [{ status: "complete", stopReason: "output_truncated", content: "I hit an output limit." }, undefined],
  [{ status: "complete", stopReason: "model_refused" }, expect.stringMatching(/declined to answer this/)],
  [{ status: "complete", stopReason: "model_refused", content: "It" }, expect.stringMatching(/what stands above/)],
])("%j ends with %j", (message, note) => expect(stopNote({ content: "", ...message })).toEqual(note));

// The last column tells whether trying again is offered as useful; among these errors, a chat that
// is too long is the one where it isn't. The last row covers a failure without any error text.
test.each([
  ["503 [code:context_too_long]", "This chat has grown too long", false],
  ["AI_NoOutput: No output generated.", "Tolvo didn't finish that response", true],
  ["terminated — other side closed [turn 1, ~0k ctx]", "Couldn't reach the model", true],
  ["The model's server at http://localhost:1 cannot be reached. [turn 1, ~0k ctx]", "Couldn't reach the model", true],
  ["The desktop process has ended.", "Tolvo was closed before it had answered", true],
  ["rate limited", "Too many requests in a row", true],
  [
    "The model's provider refuses the key in TOLVO_MODEL_KEY (HTTP 401). [turn 1, ~0k ctx]",
    "The model's provider refuses Tolvo's key",
    true,
  ],
  ["Your credit balance is too low to access the API.", "The account at the model's provider is empty", true],
  [undefined, "Something went wrong on this turn", true],
])("the error %j reads %j", (error, title, retryable) => {
  expect(friendlyError(error)).toMatchObject({ title, retryable });
});

// The “as const” keeps each flag the literal type true, where it would otherwise widen to boolean.
test.each([
  [{ emptyBody: true as const, message: "Tolvo produced an empty document, so …" }, "it is empty."],
  [{ brokenRender: true as const, message: "It calls itself the motion." }, "It calls itself the motion."],
  [{ message: "S3 PUT failed (403)" }, "it couldn't be sent."],
])("a paper that isn't saved says why in plain words: %j", (failure, why) => {
  const paper = { matterId: "m", relativePath: "a.docx", fileName: "a.docx", failedAt: 1 };
  expect(whyNotSaved({ ...paper, ...failure })).toContain(why);
});

test("a paper is called by its name as it is written, with blanks where it has none", () => {
  // The first name already has blanks, so its hyphen stays; the second has none, so both
  // underscore and hyphen turn into blanks.
  const names = ["Cross-examination of A. Lee.docx", "notice_of-default.docx"];
  expect(names.map(titleFromFilename)).toEqual(["Cross-examination of A. Lee", "notice of default"]);
});
