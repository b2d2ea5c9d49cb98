/** The model's part of a spoken conversation: it answers in sentences, and calls the tools that the window announced. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import Anthropic from "@anthropic-ai/sdk";
import { projectFolder } from "../../files";
import { noteTokens, type Used } from "../billing";
import type { Provider } from "../provider";
import { type Deed, PATIENCE_MS, PartnerTrouble, type Said, type Turn } from "./partner";

const MODEL = "claude-sonnet-5";
const MAX_TOKENS = 1024;
/** Tools that lead to tools; a model that never comes to an end would keep the lawyer waiting. */
const MAX_ROUNDS = 12;
const INTERRUPTED = "[The lawyer began to speak before your last words were heard.] ";
const BROKEN_OFF = "…";
/** The model takes only a talk that a person began; the window hands on the last part of a long one. */
const EARLIER = "(What was said before is left out.)";
/** The first try and the second. */
const TRIES = 2;

export function createThinking(provider: Provider, record: (used: Used) => void) {
  const client = new Anthropic({
    apiKey: provider.key,
    authToken: null,
    baseURL: provider.url,
    maxRetries: TRIES - 1,
    timeout: PATIENCE_MS / TRIES,
  });
  const system = readFileSync(join(projectFolder, "local/services/gateway/voice/instructions.md"), "utf8");
  let messages: Anthropic.MessageParam[] | undefined;

  return async function* answer({ said, hasInterrupted, setup, callTool, signal }: Turn): AsyncGenerator<Deed> {
    messages ??= beginTalk(setup.history);
    const talk = messages;
    talk.push({ role: "user", content: (hasInterrupted ? INTERRUPTED : "") + said });
    const tools = setup.tools.map(({ name, description, inputSchema }) => ({
      name,
      description,
      input_schema: inputSchema as Anthropic.Tool.InputSchema,
    }));
    for (let round = 0; round < MAX_ROUNDS; round++) {
      const sentences = createSentences();
      const used: Used = {};
      let written = "";
      let isKept = false;
      const request = { model: provider.model ?? MODEL, max_tokens: MAX_TOKENS, system, messages: talk, tools };
      const stream = client.messages.stream(request, { signal });
      try {
        for await (const event of stream) {
          noteTokens(used, event);
          if (event.type !== "content_block_delta" || event.delta.type !== "text_delta") continue;
          written += event.delta.text;
          for (const sentence of sentences.add(event.delta.text)) yield { say: sentence };
        }
        const { content } = await stream.finalMessage();
        const rest = sentences.rest();
        if (rest) yield { say: rest };
        isKept = true;
        if (content.length > 0) talk.push({ role: "assistant", content });
        const calls = content.filter((block) => block.type === "tool_use");
        if (calls.length === 0) return;
        const results = await Promise.all(calls.map(({ name, input }) => callTool(name, input)));
        talk.push({
          role: "user",
          content: calls.map(({ id }, at) => ({
            type: "tool_result",
            tool_use_id: id,
            content: results[at]?.content ?? "",
          })),
        });
        if (signal.aborted) return;
      } catch (error) {
        if (!signal.aborted) throw troubleOf(error);
        return;
      } finally {
        if (!isKept && written.trim()) talk.push({ role: "assistant", content: written.trimEnd() + BROKEN_OFF });
        record(used);
      }
    }
  };
}

function beginTalk(history: Said[]): Anthropic.MessageParam[] {
  const talk = history.map(({ role, text }) => ({ role, content: text }));
  return talk[0]?.role === "assistant" ? [{ role: "user", content: EARLIER }, ...talk] : talk;
}

function troubleOf(error: unknown): Error {
  console.error("[gateway] the model failed in a spoken conversation:", error instanceof Error ? error.message : error);
  if (error instanceof Anthropic.AuthenticationError) {
    return new PartnerTrouble("The model's provider refuses the key in TOLVO_MODEL_KEY.");
  }
  return new PartnerTrouble("The model doesn't answer. Try again in a moment.");
}

/** Whole sentences as soon as they are there: the first is heard while the second is written. */
export function createSentences() {
  let text = "";
  return {
    add(piece: string): string[] {
      text += piece;
      const found: string[] = [];
      for (let end = endOf(text); end > 0; end = endOf(text)) {
        found.push(text.slice(0, end).trim());
        text = text.slice(end);
      }
      return found;
    },
    rest(): string {
      const last = text.trim();
      text = "";
      return last;
    },
  };
}

/** A point ends a sentence only before a blank and a capital, and not after "v." or a title. */
function endOf(text: string): number {
  for (const match of text.matchAll(/[.!?]["”’)]*\s+(?=["“‘(]?[A-Z\d])/g)) {
    const before = text.slice(0, match.index);
    if (!/\b(?:v|vs|No|Mr|Mrs|Ms|Dr|Prof|St|Jr|Sr|[A-Z])$/.test(before)) return match.index + match[0].length;
  }
  return 0;
}
