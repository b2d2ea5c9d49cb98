import { expect, test } from "vitest";
import { errorDetail, errorReport } from "./error-detail";

const jwt = "eyJhbGciOiJFUzI1NiJ9.eyJzdWIiOiJ1c2VyXzEifQ.c2lnbmF0dXJl";

test.each([
  ["open '/Users/ann/Smith v. Jones/memo.pdf' failed", "open '<path>' failed"],
  ["open '/Users/ann/client's memo.pdf'", "open '<path>'"],
  ["cannot read /home/ann/memo.pdf now\nTry again", "cannot read <path> Try again"],
  ["EACCES: open /Users/annabel/Library/Application Support/Tolvo/Smith v. Jones", "EACCES: open <path>"],
  ["at read (/Users/ann/Smith v. Jones/a.js)", "at read (<path>"],
  ["no \\\\server\\Clients\\Ann Smith\\memo.pdf", "no <path>"],
  ["EIO: scandir '/mnt/office/Smith v. Jones'", "EIO: scandir '<path>'"],
  ["no /System/Volumes/Data/Users/ann/Smith v. Jones", "no <path>"],
  ["cannot read C:\\Users\\ann\\memo.pdf", "cannot read <path>"],
  [`refused ${jwt} here`, "refused <token> here"],
  ["GET HTTPS://files.example/a?b=c failed", "GET <url> failed"],
  [`key ${"a1".repeat(20)}`, "key <redacted>"],
  [`key ${"a".repeat(31)}`, `key ${"a".repeat(31)}`],
  [
    `Unexpected token '<', "Dear "client", we"... is not valid JSON`,
    `Unexpected token '<', "<text>" is not valid JSON`,
  ],
  [`found "${"We regret to say ".repeat(4)}"`, 'found "<text>"'],
  ["ffmpeg.exe exited 1: frame 1\nframe 2\n  Invalid data found  \n\n", "ffmpeg exited 1: Invalid data found"],
  ["ffprobe exited null:", "ffprobe exited null"],
])("%s reads %s", (message, detail) => expect(errorDetail(new Error(message))).toBe(detail));

test("hides the names the caller knows, longest first, and leaves texts too short to be names", () => {
  const message = "ab: Smith memo.pdf and memo.pdf differ";
  expect(errorDetail(message, ["ab", "memo.pdf", "Smith memo.pdf"])).toBe("ab: <file> and <file> differ");
});

test("cuts a long line to the limit, ellipsis included", () => {
  const detail = errorDetail("no such thing ".repeat(20));
  expect(detail).toHaveLength(160);
  expect(detail.endsWith("…")).toBe(true);
});

test.each([
  [
    Object.assign(new TypeError("x"), { code: "ENOENT", syscall: "open" }),
    "TypeError",
    { err_code: "ENOENT", err_syscall: "open" },
  ],
  [Object.assign(new Error("x"), { code: "E", status: 700 }), "Error", {}],
  [new Error("The server answered (503)"), "Error", { err_status: "503" }],
  [Object.assign(new Error("x"), { data: { code: "NOT_FOUND" } }), "Error", { err_backendCode: "NOT_FOUND" }],
  [Object.assign(new Error("x"), { data: "NOT_FOUND" }), "Error", { err_backendCode: "NOT_FOUND" }],
  ["thrown text", "string", {}],
  [undefined, "unknown", {}],
])("reports %s by class and identifiers", (error, reason, tags) =>
  expect(errorReport(error)).toEqual({ reason, tags }),
);
