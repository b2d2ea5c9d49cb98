/*
 * Pins the text rules that steer a run: what counts as a request for work, what counts as that
 * work done, and how a failed model call is worded and judged. Each table row holds one input,
 * such as a message, a tool call or an error, with the outcome it must have, and the rules are
 * called directly, without a model. Rows that differ by a few words mark where a rule changes its
 * answer, so a pattern loosened for one row can easily break its neighbour.
 */
import { describe, expect, test } from "vitest";
import { describeError, isTransientError } from "./classify-model-error";
import { extractDeliverableAsk } from "./deliverable-ask";
import { hashString } from "./hash";
import { assessContract, extractTaskItems, newContract } from "./numbered-requests";
import { artifactLabelFor, producedDocuments, producedPaths } from "./produced-documents";
import { announcesToolWithoutCalling } from "./unkept-announcement";

describe("a task list", () => {
  const long = "x".repeat(1500);
  // The numbers must run on from 1 without a gap or a repeat, and one item alone is no list.
  // Following lines join the item above them, which is why "Thanks!" ends up in the last one. The
  // same long first item is turned down when it opens the message, but accepted and cut to 500
  // characters after a line that leads in. A list of 21 items is not taken.
  test.each([
    ["1. Read the lease\n2) List deadlines", ["Read the lease", "List deadlines"]],
    [
      "Hello\n\n1. Read the lease\n   with care\n\n2. List deadlines\nThanks!",
      ["Read the lease with care", "List deadlines Thanks!"],
    ],
    ["1. Read the lease\n2. List deadlines\n4. Draft", undefined],
    ["1. Read the lease\n2. List deadlines\n1. Draft", undefined],
    ["1. Read the lease", undefined],
    ["1. Read the lease\n2. Go", undefined],
    [`1. Read ${long}\n2. List deadlines`, undefined],
    [`Please do the following:\n1. Read ${long}\n2. List deadlines`, [`Read ${long}`.slice(0, 500), "List deadlines"]],
    [Array.from({ length: 21 }, (_, index) => `${index + 1}. Item`).join("\n"), undefined],
  ])("in %j", (message, items) => expect(extractTaskItems(message)).toEqual(items));

  // Words count when they stand in a heading, in bold or in a document's label, not in a plain
  // sentence. A heading or step that bears the item's number will do as well, but not for an item
  // made up of little words such as "Do it for us".
  test.each([
    ["Review indemnity clause", "## Indemnity clause reviewed", [], true], // two of three words
    ["Check rent, term, renewal, deposit, notice periods", "**Rent and term**", [], false], // two of seven
    ["Summarise the lease", "## 1. Anything", [], true],
    ["Summarise the lease", "Step 1 — anything", [], true],
    ["Summarise the lease", "The lease is summarised here.", [], false],
    ["Draft the settlement letter", "", ["Generated Documents Settlement Letter docx"], true],
    ["Do it for us", "## 1. Done", [], false],
  ])("%j after %j and %j: done is %s", (item, answerText, artifacts, done) => {
    // No documents here, so that the text and the labels alone decide.
    const evidence = { answerText, artifacts, documents: new Set<string>() };
    expect(assessContract(newContract([item]), evidence)).toEqual([{ text: item, done }]);
  });

  // One document for two requested ones settles neither, since nothing tells which it is. Two
  // settle both. The third item asks for an explanation, so the number of documents does not touch
  // it.
  test.each([
    [["Answer to Lind.docx"], [false, false, false]],
    [
      ["Answer to Lind.docx", "Order.docx"],
      [true, true, false],
    ],
  ])("with %j written, its documents are done as soon as there are as many", (documents, done) => {
    const list = newContract(["Draft a letter to counsel", "Draft a proposed order", "Explain section 8"]);
    const evidence = { answerText: "", artifacts: [], documents: new Set(documents) };
    expect(assessContract(list, evidence).map((item) => item.done)).toEqual(done);
  });
});

// The ask comes back as its own sentence, without the closing mark or what follows it. Many rows
// turn on one word in two roles: "brief" and "will" count as documents only when they are nouns,
// and "email" rules a request out as the thing to write but not as the way to send it.
test.each([
  ["Please draft a motion to compel discovery.", "Please draft a motion to compel discovery"],
  ["ok, can you write me a short demand letter? It is urgent.", "ok, can you write me a short demand letter"],
  ["Draft a summary of the motion.", undefined],
  ["Draft a motion review", undefined],
  ["Write to opposing counsel", undefined],
  ["Draft for me a letter", undefined],
  ["Draft a reply to Tom's e-mail.", undefined],
  ["Draft a response to the motion and email it to me.", "Draft a response to the motion and email it to me"],
  [
    "Draft responses to their request for production of text messages",
    "Draft responses to their request for production of text messages",
  ],
  ["Write a brief overview of the lease.", undefined],
  ["Draft a trial brief under Rule 12", "Draft a trial brief under Rule 12"],
  ["Write a brief in opposition.", "Write a brief in opposition"],
  ["Prepare the appellate brief", "Prepare the appellate brief"],
  ["Write what you think the court will do.", undefined],
  ["Draft a simple will for Ann.", "Draft a simple will for Ann"],
  ["Draft a reply to their opposition", "Draft a reply to their opposition"],
  ["What is a motion?", undefined],
  ["Compose a demand email to the landlord, two sentences.", undefined],
  ["Write an email to the landlord enclosing the notice", undefined],
  ["Draft an email and a demand letter", "Draft an email and a demand letter"],
  ["Draft a demand letter and email it to me", "Draft a demand letter and email it to me"],
])("%j asks for a document: %j", (message, ask) => expect(extractDeliverableAsk(message)).toBe(ask));

// The announcement has to close the text: a sentence after it, a question or "Let me know" undoes
// it. Bold marks and a curly apostrophe must not hide it.
test.each([
  ["Let me search the docket now.", true],
  ["Good.\n\n**I’ll read the lease next.**", true],
  ["Let me know if you'd like me to search further.", false],
  ["Shall I read the lease?", false],
  ["Let me read it. It is void.", false],
  ["", false],
])("%j announces a tool call: %s", (text, announces) => expect(announcesToolWithoutCalling(text)).toBe(announces));

// Files under the source folders do not count, even with backslashes and a leading dot. For a
// command, paths come from its arguments, from inside quoted code, and from what it printed, so a
// script that names its own files is covered. A code of 1 or null leaves nothing, while a result
// without a code still counts.
test.each<[string, Record<string, unknown>, unknown, string[]]>([
  ["writeFile", { path: "sources/a.md" }, undefined, []],
  ["writeFile", { path: ".\\Client Files\\a.md" }, undefined, []],
  ["writeFile", { path: "notes.json" }, undefined, ["notes.json"]],
  [
    "run",
    { command: "python3", args: ["make.py", "Generated Documents/The Reply.docx"] },
    { code: 0 },
    ["Generated Documents/The Reply.docx"],
  ],
  ["run", { command: "python3", args: ["-c", "save('My Memo.docx') or out.pdf"] }, {}, ["My Memo.docx", "out.pdf"]],
  [
    "run",
    { command: "python3", args: ["make_filing.py", "filing.json"] },
    {
      code: 0,
      stdout:
        "Wrote Generated Documents/Motion.docx (401 words).\nWrote Generated Documents/The Order.docx (60 words).\n",
    },
    ["Generated Documents/Motion.docx", "Generated Documents/The Order.docx"],
  ],
  ["run", { command: "python3", args: ["Reply.docx"] }, { code: 1 }, []],
  ["run", { command: "python3", args: ["Reply.docx"] }, { code: null }, []],
  ["readFile", { path: "a.docx" }, undefined, []],
])("%s with %j and %j leaves %j", (tool, args, result, paths) => {
  expect(producedPaths(tool, args, result)).toEqual(paths);
  // The JSON file is the only path in the table that is written but is no document.
  expect(producedDocuments(tool, args, result)).toEqual(paths.filter((path) => path !== "notes.json"));
});

// Slash, underscore, hyphen and dot all turn into spaces, so that the label's words can be matched
// against a list item.
test("a document's label is its path in plain words", () => {
  expect(artifactLabelFor("writeFile", { path: "Generated Documents/Reply_to-Motion.docx" }, "")).toBe(
    "Generated Documents Reply to Motion docx",
  );
});

/**
 * Builds an error with the fields of a failed call, in any mix, without tying the rules to
 * `ModelCallError`.
 */
const failure = (message: string, fields: object = {}) => Object.assign(new Error(message), fields);

// A code is added once, and a cause only when it says something new.
test.each([
  [
    failure("Forbidden", { responseBody: '{"code":"matter","message":"This matter is closed."}' }),
    "This matter is closed. [code:matter]",
  ],
  [failure("Old [code:model]", { responseBody: '{"code": "model"}' }), "Old [code:model]"],
  [failure("Broken", { cause: new Error("Broken") }), "Broken"],
  [failure("fetch failed", { cause: new Error("ECONNREFUSED") }), "fetch failed — ECONNREFUSED"],
  [failure("No output generated.", { statusCode: 500, responseBody: "boom" }), "Model request failed (500): boom."],
  ["just text", "just text"],
])("%j is described as %j", (error, text) => expect(describeError(error)).toBe(text));

// Decides whether `recoverOrFail` waits and tries again. A 400 outweighs a message that says
// "overloaded", and a body that names an invalid request outweighs a 503. Status and code are also
// found on the cause.
test.each([
  [failure("x", { statusCode: 529 }), true],
  [failure("overloaded", { statusCode: 400 }), false],
  [failure("x", { cause: { status: 503 } }), true],
  [failure("x", { statusCode: 503, responseBody: '{"error":{"type":"invalid_request_error"}}' }), false],
  [failure("socket hang up"), true],
  [failure("x", { cause: { code: "ECONNRESET" } }), true],
  [failure("x", { isRetryable: true }), true],
  [failure("no such model"), false],
])("%j may pass by itself: %s", (error, isTransient) => expect(isTransientError(error)).toBe(isTransient));

// Fixed results, so that any change to the hashing shows; an empty text gives full digits too.
test("texts hash to 8 digits", () => expect([hashString(""), hashString("a")]).toEqual(["811c9dc5", "e40c292c"]));
