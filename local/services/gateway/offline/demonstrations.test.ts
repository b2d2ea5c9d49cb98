/*
 * Plays whole conversations between the offline model and the application's real tools, on papers
 * copied from the seeded matters. The helper work builds a fresh workspace, then passes tool calls
 * and results back and forth until the model answers with text alone. The tests compare three
 * things it gathers: the files on disk, the text the model wrote, and the text of the documents it
 * read. This shows that quotations come from documents that were opened.
 */
import { cpSync, mkdirSync, readdirSync } from "node:fs";
import { dirname, join, relative } from "node:path";
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";
import { createPaperRecord } from "../../../../main/tools/paper-record";
import { buildMatterToolRegistry } from "../../../../main/tools/registry";
import { loadSkills } from "../../../../main/tools/skills/load";
import { makeWorkspace, runTool, toolContext } from "../../../../main/tools/testing";
import { silentTransport } from "../../../../shared/legal/verifier/testing";
import { matters } from "../../seed/matters";
import type { ModelCall } from "../call";
import { answerOffline } from "./index";

const path = (here: string) => fileURLToPath(new URL(here, import.meta.url));
const reportCaught = () => undefined;
const LETTERHEAD = ".tolvo/letterhead/letterhead.docx";

/** Answers a question in a seeded matter with the application's own tools. */
async function work(matter: keyof typeof matters, question: string, letterhead?: string) {
  process.env.TOLVO_SKILL_PYTHON = "/usr/bin/python3";
  const root = makeWorkspace({});
  for (const { file, folder = "" } of matters[matter].papers) {
    // Cuts the part up to the first slash and files the rest under sources: "lindqvist/Letter to
    // heirs.docx" becomes "Letter to heirs.docx", inside the paper's folder if it has one.
    const place = join(root, "sources", folder, file.slice(file.indexOf("/") + 1));
    mkdirSync(dirname(place), { recursive: true });
    cpSync(join(path("../../seed/files"), file), place);
    // The backend reads e-mails; here their words lie where it would have put them.
    if (!file.endsWith(".eml")) continue;
    // The text keeps the full path of its source, so sources/a.eml lies at
    // .tolvo/text/sources/a.eml.txt.
    const text = join(root, ".tolvo/text", `${relative(root, place)}.txt`);
    mkdirSync(dirname(text), { recursive: true });
    cpSync(place, text);
  }
  if (letterhead) {
    mkdirSync(join(root, dirname(LETTERHEAD)), { recursive: true });
    cpSync(letterhead, join(root, LETTERHEAD));
  }
  // The tools are the application's own, but the statute probe gives a fixed empty result and the
  // court format store keeps nothing, so no run depends on an earlier one.
  const registry = buildMatterToolRegistry({
    papers: createPaperRecord({ root, reportCaught }),
    reportCaught,
    skills: loadSkills({ bundled: path("../../../../resources/skills") }),
    statutes: { probe: async () => ({ status: 200, body: '{"result":{}}' }) },
    courtFormat: {
      probe: silentTransport.probe,
      reportCaught,
      store: { get: () => undefined, put: () => undefined, all: () => [] },
    },
  });
  // The system text is set only with a letterhead, and it tells the model where that file lies.
  // The tools are listed by name from the same registry that runs them.
  const call: ModelCall = {
    model: "m",
    ...(letterhead && { system: `The firm's official letterhead is \`${LETTERHEAD}\`.` }),
    messages: [{ role: "user", content: question }],
    tools: registry.list().map((name) => ({ name })),
  };
  const seen = new Map<string, string>();
  let written = "";
  // Ends when a reply holds no tool call; there is no other limit on the rounds.
  for (;;) {
    const { steps } = answerOffline(call);
    const calls = steps.flatMap((step) => ("tool" in step ? [step] : []));
    const text = steps.map((step) => ("text" in step ? step.text : "")).join("");
    if (calls.length === 0) return { root, text, written, seen };
    // The length is read before the push, so the ids carry the index of this very message: "1.0"
    // for the first call of the first round. The results below subtract 1 to arrive at the same
    // id, by which readTurn pairs them.
    call.messages.push({
      role: "assistant",
      content: calls.map(({ tool, input }, id) => ({
        type: "tool_use",
        id: `${call.messages.length}.${id}`,
        name: tool,
        input,
      })),
    });
    const results = [];
    for (const [id, { tool: name, input }] of calls.entries()) {
      const tool = registry.get(name);
      if (!tool) throw new Error(`There is no tool ${name}.`);
      // A tool that throws does not end the run; its message goes back to the model as the result.
      const result = await runTool(tool, input, toolContext(root)).catch((error) => `Error: ${error.message}`);
      // Runs of whitespace become one space, so that a quotation is found even where the document
      // breaks the line.
      if (name === "readDocument") seen.set(String(input.path), String(result.text).replace(/\s+/g, " "));
      if (name === "writeFile") written += input.content;
      results.push({
        type: "tool_result",
        tool_use_id: `${call.messages.length - 1}.${id}`,
        content: JSON.stringify(result),
      });
    }
    // The results hold no text blocks, so readTurn does not take this message for a new question.
    call.messages.push({ role: "user", content: results });
  }
}

test.each([
  ["Draft a letter to the landlord", "hartwell", ["Reply to notice to quit.docx"]],
  ["Build a table of what happened with the roof", "hartwell", ["Chronology of the roof.docx"]],
  [
    "Draft a motion for partial summary judgment",
    "meridian",
    ["Motion for Partial Summary Judgment.docx", "Proposed Order on Partial Summary Judgment.docx"],
  ],
] as const)("%s: the paper is built, and what is quoted stands in the documents", async (question, matter, papers) => {
  const { root, text, written, seen } = await work(matter, question);
  // Compares the whole folder, so an extra file fails as well as a missing one. The expected names
  // must stand in sorted order.
  expect(readdirSync(join(root, "Generated Documents")).sort()).toEqual(papers);
  for (const paper of papers) expect(text).toContain(paper);
  // Matches citations such as [sources/Lease.pdf p.3: "thirty days"]. What was written is JSON,
  // where quotation marks are escaped, so they are restored before the search.
  const quotes = [...(text + written.replaceAll('\\"', '"')).matchAll(/\[(sources\/[^\]]+?) p\.\d+: "([^"]+)"\]/g)];
  // Without this the loop below would pass on an answer that quotes nothing.
  expect(quotes.length).toBeGreaterThan(1);
  // A cited document that was never read has no entry in seen, and fails here too.
  for (const [, document = "", quote] of quotes) expect(seen.get(document)).toContain(quote);
});

test("other papers are not feigned", async () => {
  const { text } = await work("reyes", "Draft a motion to compel");
  // Instead of a made-up paper, the answer names the matter and the question for which a
  // demonstration exists.
  expect(text).toContain('in *Calloway Farms v. Meridian Foods*: "Draft a motion"');
});

test("a letter goes out on the firm's letterhead", async () => {
  // Any Word file serves as a letterhead here, so one from another matter's papers is used.
  const template = path("../../seed/files/lindqvist/Letter to heirs.docx");
  const { root, written } = await work("hartwell", "Draft a letter to the landlord", template);
  expect(readdirSync(join(root, "Generated Documents"))).toEqual(["Reply to notice to quit.docx"]);
  // Parses only if the run wrote a single file, since several contents would be joined into
  // invalid JSON. The template must be the path inside the workspace.
  expect(JSON.parse(written)).toMatchObject({ letterhead: { template: LETTERHEAD } });
});
