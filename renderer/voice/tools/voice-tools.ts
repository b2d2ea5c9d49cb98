/** The voice assistant's tools: the rows of the table, each with what it does in this window. */
import type { VoiceTool } from "../session/tools";
import { createChatTools } from "./chats";
import { createWorkTool } from "./choose-place-for-work";
import { createClientTools } from "./clients";
import { createConfirmTool } from "./confirm";
import { createFinder } from "./find-client-or-matter";
import { createLookUpTool } from "./look-up";
import { createMatterTools } from "./matters";
import { createNavigationTools } from "./navigation";
import { createSupportTools } from "./support-form";
import { type Handlers, type ToolAnswer, VOICE_TOOLS } from "./tool-list";
import type { VoiceWorld } from "./world";

/**
 * With `name` known only as one of many, TypeScript would want arguments that suit all handlers at
 * once. This wider type lets one call serve each row.
 */
type AnyHandler = (given: Record<string, string>, input: Record<string, unknown>) => Promise<ToolAnswer> | ToolAnswer;

export function createVoiceTools(world: VoiceWorld): VoiceTool[] {
  const finder = createFinder(world);
  // Made once and used twice: its handlers go into the table, and the chat tools get the same
  // object to work with.
  const work = createWorkTool(world, finder);
  const handlers: Handlers = {
    ...createNavigationTools(world, finder),
    ...createLookUpTool(world, finder),
    ...work,
    ...createChatTools(world, finder, work),
    ...createSupportTools(world),
    ...createConfirmTool(world),
    ...createClientTools(world, finder),
    ...createMatterTools(world, finder),
  };
  // `limits` is whatever else a row has, such as the `timeoutMs` of "confirm".
  return VOICE_TOOLS.map(({ name, description, takes, ...limits }) => ({
    name,
    description,
    inputSchema: { type: "object" },
    ...limits,
    handler(input) {
      // Input that is no object counts as empty. From `{ details: " Hi ", screenshot: true }` the
      // texts are "Hi" and "", while `given` keeps the true.
      const given = typeof input === "object" && input !== null ? (input as Record<string, unknown>) : {};
      const texts = Object.fromEntries(takes.map((key) => [key, trimmedOrEmpty(given[key])]));
      // Each handler reads exactly what its row takes.
      return (handlers[name] as AnyHandler)(texts, given);
    },
  }));
}

const trimmedOrEmpty = (value: unknown): string => (typeof value === "string" ? value.trim() : "");
