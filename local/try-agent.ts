/**
 * One conversation with the assistant in the terminal, on the files of a folder. With `TOLVO_MODEL_KEY` set a real
 * model answers, otherwise the offline one.
 */
import { realpathSync, statSync } from "node:fs";
import { createInterface } from "node:readline/promises";
import { parseArgs } from "node:util";
import type { QueryUpdate } from "../main/agent/conversation";
import { QueryEngine } from "../main/agent/engine";
import { createProxiedChatModel } from "../main/agent/gateway/gateway-models";
import type { PermissionBroker } from "../main/agent/tool";
import { createPaperRecord } from "../main/tools/paper-record";
import { buildMatterToolRegistry } from "../main/tools/registry";
import { startGateway } from "./services/gateway";
import { providerFrom } from "./services/gateway/provider";

/**
 * Thrown as an error when the question or the folder is missing or unusable.
 */
const USAGE = 'Usage: npm run try:agent -- "question" --folder DIR';

/**
 * Starts a gateway in this process, runs one question through the engine against it, and stops the
 * gateway however the run ends.
 */
export async function tryAgent(args: string[]): Promise<void> {
  const { values, positionals } = parseArgs({ args, allowPositionals: true, options: { folder: { type: "string" } } });
  const question = positionals.join(" ");
  // An unquoted question works too, as its words are joined with spaces. A path that does not
  // exist gives undefined instead of throwing, so it ends in the same usage error as a path to a
  // file.
  if (!question || !values.folder || !statSync(values.folder, { throwIfNoEntry: false })?.isDirectory())
    throw new Error(USAGE);
  const folder = realpathSync(values.folder);

  const user = { subject: "terminal", issuer: "terminal", tokenIdentifier: "terminal" };
  // Whatever token arrives resolves to the one fixed user, so the plain word that `getToken`
  // returns below is enough.
  const gateway = await startGateway({ verifyToken: async () => user, provider: providerFrom(process.env) });
  const reportCaught = (area: string, reason: string) => note(`${area}: ${reason}`);
  const papers = createPaperRecord({ root: folder, reportCaught });
  const toolRegistry = buildMatterToolRegistry({ papers, reportCaught });
  const stop = new AbortController();
  const engine = new QueryEngine({
    model: createProxiedChatModel("anthropic/claude-sonnet-5", {
      baseURL: `${gateway.url}/v1`,
      getToken: () => "terminal",
      // The callback names `engine` inside its own initializer. That works as long as it is called
      // after the constructor has returned; during construction the constant could not be read
      // yet.
      onContextBudget: (tokens) => engine.setMaxContextTokens(tokens),
    }),
    toolRegistry,
    toolContext: {
      cwd: folder,
      projectPath: folder,
      projectId: "terminal",
      abortSignal: stop.signal,
      permissionBroker: askInTerminal,
    },
    systemPrompt: `You help lawyers with the documents of one matter. Say where an answer stands.\n\nAVAILABLE TOOLS\n${toolRegistry.getPrompts()}`,
    enableAnthropicCache: true,
  });
  // The first Ctrl+C aborts the run, so the loop can end and the gateway is still stopped. The
  // listener is then gone, and a second Ctrl+C ends the process at once.
  process.once("SIGINT", () => engine.abort());
  // The engine's own lines would run through the answer.
  console.log = console.warn = () => {};
  try {
    for await (const update of engine.run(question)) show(update);
  } finally {
    await gateway.stop();
  }
}

const askInTerminal: PermissionBroker = {
  async check({ tool, input }) {
    // With piped input nobody can answer, so the tool is refused instead of waiting.
    if (!process.stdin.isTTY) return "deny";
    const terminal = createInterface({ input: process.stdin, output: process.stderr });
    const answer = await terminal.question(`\nAllow ${tool} ${JSON.stringify(input).slice(0, 300)}? [y/N] `);
    terminal.close();
    // Consent has to be typed: a bare Enter or any word but y or yes refuses.
    return /^y(es)?$/i.test(answer.trim()) ? "allow" : "deny";
  },
};

/**
 * The answer goes to stdout and the rest to stderr through `note`, so piping the output to a file
 * keeps the answer alone.
 */
function show(update: QueryUpdate): void {
  if (update.type === "token") process.stdout.write(update.content);
  if (update.type === "tool-call-start" && Object.keys(update.toolInput).length > 0) {
    note(`${update.toolName} ${JSON.stringify(update.toolInput).slice(0, 200)}`);
  }
  if (update.type === "tool-error") note(`${update.toolName}: ${update.error}`);
  if (update.type === "model_activity") note("waiting for the model…");
  if (update.type === "error") note(update.error);
  if (update.type === "completed") {
    const { stopReason, turnCount, totalInputTokens, totalOutputTokens } = update;
    note(`${stopReason} after ${turnCount} steps, ${totalInputTokens} tokens read, ${totalOutputTokens} written`);
  }
}

const note = (text: string) => void process.stderr.write(`\n\x1b[2m· ${text}\x1b[0m\n`);
