/**
 * A turn can run thousands of steps, but one stored message has to stay under the backend's megabyte.
 * Every write passes through here: the newest steps and events stay, long tool inputs are shortened.
 */
import type { Id } from "../../../backend/_generated/dataModel";
import type { ContentBlock, TokenUsage, ToolEvent } from "../../../shared/chat";
import { cutText } from "../../../shared/text/cut-text";

export const PERSIST_LIMITS = {
  maxEvents: 2000,
  maxStepBlocks: 1000,
  maxInputString: 4000,
  maxInputArray: 200,
  /** Characters of JSON; the row holds other fields besides. */
  maxBytes: 700_000,
} as const;

const MAX_INPUT_DEPTH = 6;
const DROPPED_INPUT = "[dropped: row size]";

export type AssistantMessagePatch = {
  assistantMessageId: Id<"chatMessages">;
  content: ContentBlock[];
  toolEvents: ToolEvent[];
  status: "streaming" | "complete" | "error";
  usage?: TokenUsage;
  errorMessage?: string;
  stopReason?: string;
};

export function compactForPersist<Write extends { content?: ContentBlock[]; toolEvents?: ToolEvent[] }>(
  write: Write,
): Write {
  const content = write.content && compactContent(write.content);
  const toolEvents = write.toolEvents && fitBytes(compactToolEvents(write.toolEvents), jsonSize(content));
  return { ...write, ...(content ? { content } : {}), ...(toolEvents ? { toolEvents } : {}) };
}

export function compactContent(content: ContentBlock[]): ContentBlock[] {
  const steps = content.filter((block) => block.type === "tool_call").length;
  const surplus = steps - PERSIST_LIMITS.maxStepBlocks;
  if (surplus <= 0) return content;
  let seen = 0;
  return content.flatMap((block): ContentBlock[] => {
    if (block.type !== "tool_call") return [block];
    seen += 1;
    if (seen > surplus) return [block];
    return seen === 1 ? [leftOutSteps(surplus)] : [];
  });
}

export function compactToolEvents(events: ToolEvent[]): ToolEvent[] {
  const dropped = Math.max(0, events.length - PERSIST_LIMITS.maxEvents);
  const kept = events.slice(dropped).map(capEvent);
  return dropped > 0 ? [{ kind: "truncated", dropped }, ...kept] : kept;
}

export const capEvent = (event: ToolEvent): ToolEvent =>
  event.kind === "call" ? { ...event, input: capValue(event.input, 0) } : event;

export function capValue(value: unknown, depth: number): unknown {
  const { maxInputString, maxInputArray } = PERSIST_LIMITS;
  if (typeof value === "string") {
    if (value.length <= maxInputString) return value;
    const kept = cutText(value, maxInputString);
    return `${kept}…[+${value.length - kept.length} chars]`;
  }
  if (depth > MAX_INPUT_DEPTH) return "[…]";
  if (Array.isArray(value)) {
    const kept = value.slice(0, maxInputArray).map((element) => capValue(element, depth + 1));
    return value.length > maxInputArray ? [...kept, `[+${value.length - maxInputArray} more]`] : kept;
  }
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, inner]) => [storableName(name), capValue(inner, depth + 1)]),
  );
}

/** The model writes tool inputs, so any field name may occur; the backend refuses a whole row for one like "$ref". */
function storableName(name: string): string {
  const ascii = name.replace(/[^ -~]/g, "?").slice(0, 1000);
  return /^(?:[$_]|$)/.test(ascii) ? `.${ascii}` : ascii;
}

/** Gives up the inputs of the oldest calls, one by one, until the row fits. Each event is measured once. */
function fitBytes(events: ToolEvent[], contentSize: number): ToolEvent[] {
  const sizes = events.map((event) => jsonSize(event) + 1);
  let total = contentSize + 2 + sizes.reduce((sum, size) => sum + size, 0);
  if (total <= PERSIST_LIMITS.maxBytes) return events;
  return events.map((event, index) => {
    if (total <= PERSIST_LIMITS.maxBytes || event.kind !== "call") return event;
    const smaller = { ...event, input: DROPPED_INPUT };
    total += jsonSize(smaller) + 1 - (sizes[index] ?? 0);
    return smaller;
  });
}

function leftOutSteps(count: number): ContentBlock {
  const label = `${count.toLocaleString("en-US")} earlier steps not shown`;
  return { type: "tool_call", id: "compacted-steps", toolName: "compacted", status: "done", label };
}

const jsonSize = (value: unknown): number => (JSON.stringify(value) ?? "null").length;
