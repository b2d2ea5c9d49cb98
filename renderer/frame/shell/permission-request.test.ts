/*
 * Pins down what the user gets to read before allowing something. The table feeds raw tool inputs
 * to subjectOf and compares the exact text, and a last test covers the fallback sentence of
 * describeRequest.
 */
import { expect, test } from "vitest";
import type { PermissionRequest } from "../../../bridge/records";
import { describeRequest, subjectOf } from "./permission-request";

/**
 * The cast lets a request consist of the two fields that these functions read.
 */
const request = (tool: string, input: unknown = null) => ({ tool, input }) as PermissionRequest;

// With both file and url given, file wins, as it comes first in PLACES; an empty path is passed
// over for the url. Only the argument with blanks gets quotes.
test.each([
  ["writeFile", { file: "a.docx", url: "https://x.example" }, "a.docx"],
  ["readWebPage", { path: "", url: "https://x.example/p" }, "https://x.example/p"],
  [
    "run",
    { command: "python3", args: ["-c", "import os; os.remove('a')"], input: "yes" },
    `python3 -c "import os; os.remove('a')"\nyes`,
  ],
  ["run", { command: "ls" }, "ls"],
  ["savePlaybook", { scope: "firm", markdown: "# House style" }, "# House style"],
  ["remember", { tier: "personal", content: "Short memos." }, "Short memos."],
  ["updateContactCard", { firmAddress: { line1: "1 Elm St.", city: "Reno" } }, "1 Elm St.\nReno"],
  [
    "updateContactCard",
    { firmAddress: "1 Elm St.", displayName: "Ann Ruiz", phone: "5550148" },
    "1 Elm St.\ndisplay name: Ann Ruiz\nphone: 5550148",
  ],
  ["approveSkill", { path: "" }, null],
  ["writeFile", null, null],
])("%s shows what it is about", (tool, input, subject) => {
  expect(subjectOf(request(tool, input))).toBe(subject);
});

test("a tool without a sentence of its own is named", () => {
  expect(describeRequest(request("weigh"))).toBe("The agent wants to use “weigh”.");
});
