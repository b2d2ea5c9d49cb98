/** What a tool of the voice assistant is, and how its outcome reaches the model. */

/** While a blocking call runs the user waits for it; a background call lets the talk go on. */
export type VoiceToolMode = "blocking" | "background";

type ToolCallContext = {
  /** The model's id of this call. */
  toolUseId: string;
  /** Fires at the time limit, and when the conversation ends. */
  signal: AbortSignal;
};

export type VoiceTool = {
  /** An ASCII letter, then up to 63 letters, digits or underscores. */
  name: string;
  description: string;
  /** Sent to the model; the arguments are not checked against it. */
  inputSchema: { type: "object"; [key: string]: unknown };
  /** Gets the model's arguments as they came; answers with what can be written as JSON. */
  handler: (input: unknown, context: ToolCallContext) => unknown;
  mode?: VoiceToolMode;
  /** 15 s for a blocking tool and 2 min for one in the background, unless said here. */
  timeoutMs?: number;
};

/** What the model is told of a tool. */
export type ToolSpec = Required<Pick<VoiceTool, "name" | "description" | "inputSchema" | "mode">>;

export type ToolResult = { status: "ok"; content: unknown } | { status: "error"; message: string };

/** How one call goes on: it starts, is perhaps slow, and ends in one of four ways. */
export type ToolCallEvent = {
  phase: "started" | "slow" | "finished" | "failed" | "timed-out" | "aborted";
  name: string;
  toolUseId: string;
  mode: VoiceToolMode;
  /** With an end only. */
  durationMs?: number;
  error?: string;
};

export type ToolDispatcherOptions = {
  onEvent: (event: ToolCallEvent) => void;
  onResult: (toolUseId: string, result: ToolResult, toolName: string) => void;
  slowNoticeMs?: number;
  now?: () => number;
};

const TOOL_NAME = /^[a-zA-Z][a-zA-Z0-9_]{0,63}$/;

/** The tools by name; throws for one that the model could not call. */
export function validateTools(tools: readonly VoiceTool[]): Map<string, VoiceTool> {
  const byName = new Map<string, VoiceTool>();
  for (const tool of tools) {
    const { name } = tool;
    if (!TOOL_NAME.test(name)) throw new TypeError(`tool name "${name}" must match ${TOOL_NAME}`);
    if (byName.has(name)) throw new TypeError(`tool "${name}" is registered twice`);
    if (!tool.description?.trim()) throw new TypeError(`tool "${name}" needs a description`);
    if (tool.inputSchema?.type !== "object") {
      throw new TypeError(`tool "${name}": inputSchema must be a JSON Schema with type "object"`);
    }
    if (typeof tool.handler !== "function") throw new TypeError(`tool "${name}" needs a handler`);
    byName.set(name, tool);
  }
  return byName;
}

export const toolSpecs = (tools: ReadonlyMap<string, VoiceTool>): ToolSpec[] =>
  Array.from(tools.values(), ({ name, description, inputSchema, mode = "blocking" }) => ({
    name,
    description,
    inputSchema,
    mode,
  }));
