/*
 * Pins the classes that failure texts are reduced to, and that a client's words do not survive the
 * reduction. Tables feed the turn and tool classifiers; single tests cover rejected inputs, script
 * tags, crash reports and expected refusals.
 */
import { expect, test } from "vitest";
import {
  classifyToolError,
  classifyTurnError,
  invalidInputShape,
  isExpectedDenial,
  sanitizedError,
  toolErrorTags,
} from "./failure-classes";

// The last two rows fall through to the tool rules: "permission denied" has no name there, which a
// turn reports as "expected", and "is missing" fits no rule, hence "failed".
test.each([
  ["Model call failed: HTTP 413", "request-too-large"],
  ["Too long [code:CONTEXT_TOO_LONG]", "code:context_too_long"],
  ["status 529 overloaded", "http-529"],
  ["The user canceled", "aborted"],
  ["fetch failed", "network"],
  ["too many tokens for the context", "context-overflow"],
  ["permission denied", "expected"],
  ["Smith v. Jones is missing", "failed"],
])("a turn that ends with %j is reported as %s", (error, name) => expect(classifyTurnError(error)).toBe(name));

// The first row fits the timeout rule too, but the earlier permission rule wins and reports
// nothing.
test.each([
  ["Permission denied: timed out", undefined],
  ["Path escapes matter workspace: ../x", "path-escape"],
  ["a.pdf not found (hydration reported success but the file is absent).", "hydrate-absent"],
  ["a.pdf not found (no document in this matter has that path).", undefined],
  ["Chat not found", "not-found"],
])("a tool that fails with %j is reported as %s", (error, name) => expect(classifyToolError(error)).toBe(name));

test("a rejected input is reported by its fields alone", () => {
  const error =
    "Invalid input: path: expected string, received undefined; options.0.label: at least 1; my client: too big";
  // "my client" contains a space, so it cannot pass as a field path and becomes "(root)".
  expect(invalidInputShape(error)).toBe("path:missing,options.0.label:other,(root):too_big");
  expect(invalidInputShape("other")).toBeUndefined();
});

test("no word of a client reaches a report", () => {
  const error = sanitizedError(new TypeError("Cannot read Smith.pdf"));
  expect(`${error.name} ${error.message} ${error.stack}`).not.toContain("Smith");
  expect(toolErrorTags("exit 2 [stage:render] [pyerr:KeyError] Smith")).toEqual({
    exit: "2",
    stage: "render",
    pyerr: "KeyError",
  });
  expect([isExpectedDenial("403 Forbidden"), isExpectedDenial("forbidden fruit")]).toEqual([true, false]);
});
