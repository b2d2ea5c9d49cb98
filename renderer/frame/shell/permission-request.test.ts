import { expect, test } from "vitest";
import { describeRequest, subjectOf } from "./permission-request";

test.each([
  ["writeFile", { file: "a.docx", url: "https://x.example" }, "a.docx"],
  ["readWebPage", { path: "", url: "https://x.example/p" }, "https://x.example/p"],
  [
    "run",
    { command: "python3", args: ["-c", "import os; os.remove('a')"], input: "yes" },
    `python3 -c "import os; os.remove('a')"\nyes`,
  ],
  ["run", { command: "ls" }, "ls"],
  ["approveSkill", { path: "" }, null],
  ["writeFile", null, null],
])("%s shows what it is about", (tool, input, subject) => {
  expect(subjectOf({ requestId: "1", matterId: "m", tool, input })).toBe(subject);
});

test("a tool without a sentence of its own is named", () => {
  expect(describeRequest({ requestId: "1", matterId: "m", tool: "weigh" })).toBe("The agent wants to use “weigh”.");
});
