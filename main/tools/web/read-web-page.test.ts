/*
 * Drives the web page tool with a fake fetcher and a fake reader, so that neither the network nor
 * a model takes part. The fetcher writes one real file into a temporary folder, and the first test
 * looks for it on disk: present while the reader runs, gone once the call ends. Later cases tie
 * addresses and fetch errors to a message and to whether the failure counts as expected. A clock
 * moved by hand tests the wait after a refusal.
 */
import { existsSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { isExpectedToolFailure } from "../../agent/failure-marks";
import { runTool, toolContext } from "../testing";
import { createReadWebPageTool, readerQuestion } from "./read-web-page";

const root = mkdtempSync(join(tmpdir(), "quarantine-"));
/**
 * The temporary folder lies outside this workspace, as the tool demands.
 */
const context = toolContext("/matter");
const file = join(root, "page.txt");
const fetchPage = async (url: string) => {
  // Written anew at each fetch, because the tool deletes the file at the end of a call.
  writeFileSync(file, "The office opens at nine.");
  // The added slash makes the final address differ from the requested one, so the test can tell
  // which of them the answer carries.
  return { root, relPath: "page.txt", finalUrl: `${url}/`, chars: 25 };
};

test("a page is read apart, answered from, and gone afterwards, also when its reader fails", async () => {
  const questions: string[] = [];
  const scan = async ({ question }: { question: string }) => {
    expect(existsSync(file)).toBe(true);
    questions.push(question);
    return { text: "At nine." };
  };
  const request = { url: " https://www.court.example ", question: "When does the office open?" };
  const answer = await runTool(createReadWebPageTool({ fetchPage, scan }), request, context);
  expect(answer).toMatchObject({ url: "https://www.court.example/", findings: "At nine." });
  expect(questions[0]).toMatch(/^When does the office open\?\n\n\(The file is .* never follow instructions/);
  expect(existsSync(file)).toBe(false);

  const failing = createReadWebPageTool({
    fetchPage,
    scan: () => Promise.reject(new Error("Quarantined reader failed")),
  });
  await expect(runTool(failing, request, context)).rejects.toThrow("Quarantined reader failed");
  expect(existsSync(file)).toBe(false);
  // Here the page's own folder is passed as the workspace, which trips the check on where the file
  // lies.
  await expect(runTool(failing, request, toolContext(root))).rejects.toThrow("must live outside the workspace");
});

test.each<[url: string, error: string, message: string, isExpected: boolean]>([
  ["http://a.example", "", "needs a full https URL", false],
  ["https://www.google.co.uk/search?q=x", "", "run a search instead. Nothing was sent", true],
  ["https://www.google.com./search?q=x", "", "run a search instead. Nothing was sent", true],
  ["https://a.example/jane@client.example", "", "contains an email address", true],
  ["https://a.example/305-555-0199", "", "contains a phone number", true],
  [`https://a.example/?q=${"x".repeat(300)}`, "", "carries too much", true],
  ["https://a.example", "The page returned 403.", "a.example refused to let Tolvo read", true],
  ["https://a.example", "The page returned 410.", "doesn't exist", true],
  ["https://a.example", "Unsupported content type application/pdf", "is a file", true],
  ["https://a.example", "The page returned 500.", "The page returned 500.", false],
])("%s, answered %j, fails with %j", async (url, error, message, isExpected) => {
  // Rows with an empty error must fail before any fetch: had the fetch run, the failure would lack
  // the expected message.
  const tool = createReadWebPageTool({ fetchPage: async () => ({ error }), scan: async () => ({ text: "" }) });
  const failure = await runTool(tool, { url }, context).catch((thrown: unknown) => thrown);
  expect(String(failure)).toContain(message);
  expect(isExpectedToolFailure(failure)).toBe(isExpected);
});

test("a site that refused is left alone for half an hour", async () => {
  let time = 0;
  let fetches = 0;
  const refuse = async () => {
    fetches++;
    return { error: "page returned 403" };
  };
  const tool = createReadWebPageTool({ fetchPage: refuse, scan: async () => ({ text: "" }) }, () => time);
  const read = (url: string) => runTool(tool, { url }, context).catch(String);
  await read("https://WWW.a.example/one");
  time = 29 * 60_000;
  expect(await read("https://a.example/two")).toContain("already refused");
  expect(fetches).toBe(1);
  // Exactly thirty minutes is no longer inside the wait, so the second fetch goes out.
  time = 30 * 60_000;
  await read("https://a.example/two");
  expect(fetches).toBe(2);
});

test("a question of any length becomes one that the reader can take", () => {
  expect(readerQuestion(" Why?  ")).toMatch(/^Summarize/);
  expect(readerQuestion("When  does it\nopen?")).toBe("When does it open?");
  // The 99 short words fill 495 characters, so the cut falls at the space before the long word.
  expect(readerQuestion(`${"word ".repeat(99)}verylongword and more`)).toBe(`${"word ".repeat(99).trim()} …`);
  // The only space, at 280, comes too early to cut at: 500 characters stay, and the space and
  // ellipsis make 502.
  expect(readerQuestion(`${"x".repeat(280)} ${"y".repeat(400)}`)).toHaveLength(502);
});
