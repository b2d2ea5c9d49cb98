/** Runs one tool on a workspace folder of a test, as the engine would. */
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import type { Tool, ToolContext } from "../agent/tool";

export function makeWorkspace(files: Record<string, string>, root = mkdtempSync(join(tmpdir(), "matter-"))): string {
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), text);
  }
  return root;
}

export function toolContext(root: string, signal = new AbortController().signal): ToolContext {
  return { cwd: root, projectPath: root, projectId: "matter1", abortSignal: signal };
}

// biome-ignore lint/suspicious/noExplicitAny: each test knows the result of the tool it runs
export async function runTool(tool: Tool, input: unknown, context: ToolContext): Promise<any> {
  const check = tool.validate(input, context);
  if (!check.valid) throw new Error(check.message);
  const stream = tool.execute(tool.getInputSchema().parse(input), context);
  for (;;) {
    const { done, value } = await stream.next();
    if (done) return value;
  }
}
