/**
 * The quarantined reader: a second, separate run of the assistant that may only read. Raw text from outside stays
 * in its conversation; the main one sees nothing but its findings.
 */
import { QueryEngine } from "../../agent/engine";
import type { ModelHandle } from "../../agent/model";
import type { ToolContext } from "../../agent/tool";
import type { ToolRegistry } from "../../agent/tool-registry";
import READER_PROMPT from "./reader-prompt.txt?raw";

export const QUARANTINED_READER_SYSTEM_PROMPT = READER_PROMPT.trim();
const OUTPUT_CAP_CHARS = 16_000;
const MAX_OUTPUT_TOKENS = 8000;

export type ScanRequest = {
  question: string;
  /** Relative to the folder that is read; without them the reader looks around by itself. */
  paths?: string[];
  /** Reads in this folder instead of the session's workspace. */
  root?: string;
  signal?: AbortSignal;
};
export type ScanAnswer = { text: string; turnCount: number };
export type Scan = (request: ScanRequest) => Promise<ScanAnswer>;

export function createScan(session: {
  context: ToolContext;
  createModel: () => ModelHandle;
  /** In a folder of its own the reader must neither see nor fill the matter's. */
  createTools: (place: { isOwnFolder: boolean }) => ToolRegistry;
  enableAnthropicCache: boolean;
}): Scan {
  return async ({ question, paths = [], root, signal }) => {
    const engine = new QueryEngine({
      model: session.createModel(),
      toolRegistry: session.createTools({ isOwnFolder: root !== undefined }),
      toolContext: readerToolContext(session.context, root),
      systemPrompt: QUARANTINED_READER_SYSTEM_PROMPT,
      enableAnthropicCache: session.enableAnthropicCache,
      maxOutputTokens: MAX_OUTPUT_TOKENS,
    });
    const abort = () => engine.abort();
    signal?.addEventListener("abort", abort);
    if (signal?.aborted) abort();
    let answer: ScanAnswer = { text: "", turnCount: 0 };
    try {
      for await (const update of engine.run(readerMessage(question, paths))) {
        if (update.type === "completed") answer = { text: update.text, turnCount: update.turnCount };
        if (update.type === "error") {
          console.warn(`[quarantined-reader] failed: ${update.error}`);
          throw new Error("Quarantined reader failed (see the local desktop log for detail)");
        }
      }
    } finally {
      signal?.removeEventListener("abort", abort);
    }
    if (signal?.aborted) throw new Error("Quarantined scan canceled before it finished.");
    if (answer.text.length <= OUTPUT_CAP_CHARS) return answer;
    return { ...answer, text: `${answer.text.slice(0, OUTPUT_CAP_CHARS)}…[truncated]` };
  };
}

export function readerToolContext(base: ToolContext, root: string | undefined): ToolContext {
  if (root === undefined) return base;
  const { permissionBroker: _, ...context } = base;
  return { ...context, cwd: root, projectPath: root };
}

function readerMessage(question: string, paths: string[]): string {
  const sources =
    paths.length > 0 ? ["Read these sources (workspace-relative):", ...paths.map((path) => `- ${path}`), ""] : [];
  return [...sources, `Extraction question: ${question}`, "Be selective; final message is the JSON object only."].join(
    "\n",
  );
}
