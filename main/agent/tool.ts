/**
 * What a tool of the assistant is: what it takes, how long it may run, whether it needs permission, and whether its
 * results are trusted.
 */
import { z } from "zod";
import { UNTRUSTED_OUTPUT_DEFAULT_GUIDANCE } from "./fence";

/** What every tool call receives. The engine replaces `abortSignal` by one that also fires when this call is cut. */
export type ToolContext = {
  /** The workspace root of the matter or the desk. */
  cwd: string;
  projectPath: string;
  /** The matter's id, or "personal:" and the organisation's id. */
  projectId: string;
  abortSignal: AbortSignal;
  permissionBroker?: PermissionBroker;
};

export type PermissionRequest = {
  tool: string;
  input: Record<string, unknown>;
  isReadOnly: boolean;
  reason?: string;
};

export type PermissionBroker = {
  check(request: PermissionRequest, context: ToolContext): Promise<"allow" | "deny">;
};

/** Yields progress values and returns the result. */
export type ToolStream = AsyncGenerator<unknown, unknown, void>;

export type InputCheck = { valid: boolean; message?: string };

/** When a result is fenced as untrusted, and the words that warn the model. */
export type UntrustedOutputPolicy = { when?: (result: unknown) => boolean; guidance?: string };

export type ToolDefinition<Schema extends z.ZodObject = z.ZodObject> = {
  /** The name the model calls; unique in a registry. */
  name: string;
  userFacingName?: () => string;
  /** Called once, on first use. */
  inputSchema: () => Schema;
  call(input: z.output<Schema>, context: ToolContext): ToolStream;
  /** Further checks, after the schema has passed. */
  validateInput?(input: z.output<Schema>, context: ToolContext): InputCheck;
  /** May run beside other such tools, and may be cut by a message that the user sends meanwhile. */
  isConcurrencySafe: boolean;
  /** Never asks the permission broker, and stays callable while a skill limits the tools. */
  isReadOnly: boolean;
  /** The turn ends after a step that called this tool: the user has to answer. */
  pausesForInput?: boolean;
  neverSkillGated?: boolean;
  untrustedOutput?: boolean | UntrustedOutputPolicy;
  /** Milliseconds; 30,000 when absent. */
  timeout?: number;
  /** The tool's description for the model. */
  prompt?: () => string;
};

export type Tool = {
  readonly name: string;
  readonly isConcurrencySafe: boolean;
  readonly isReadOnly: boolean;
  readonly pausesForInput: boolean;
  readonly neverSkillGated: boolean;
  /** True also for a policy that fences only some results. */
  readonly untrustedOutput: boolean;
  readonly timeout: number;
  displayName(): string;
  getInputSchema(): z.ZodObject;
  getJsonSchema(): Record<string, unknown>;
  getPrompt(): string;
  /** The guidance under which this result is fenced, or nothing when it is not. */
  untrustedFence(result: unknown): string | undefined;
  validate(input: unknown, context: ToolContext): InputCheck;
  /** Takes the parsed input. */
  execute(input: Record<string, unknown>, context: ToolContext): ToolStream;
};

const DEFAULT_TIMEOUT_MS = 30_000;

export function buildTool<Schema extends z.ZodObject>(definition: ToolDefinition<Schema>): Tool {
  let schema: Schema | undefined;
  let jsonSchema: Record<string, unknown> | undefined;
  const getInputSchema = () => {
    schema ??= definition.inputSchema();
    return schema;
  };
  const policy = definition.untrustedOutput;

  return {
    name: definition.name,
    isConcurrencySafe: definition.isConcurrencySafe,
    isReadOnly: definition.isReadOnly,
    pausesForInput: definition.pausesForInput ?? false,
    neverSkillGated: definition.neverSkillGated ?? false,
    untrustedOutput: Boolean(policy),
    timeout: definition.timeout ?? DEFAULT_TIMEOUT_MS,
    displayName: () => definition.userFacingName?.() ?? definition.name,
    getInputSchema,
    getJsonSchema: () => {
      jsonSchema ??= describeSchema(getInputSchema());
      return jsonSchema;
    },
    getPrompt: () => definition.prompt?.() ?? "",
    untrustedFence: (result) => {
      if (!policy) return undefined;
      if (policy === true) return UNTRUSTED_OUTPUT_DEFAULT_GUIDANCE;
      if (policy.when && !policy.when(result)) return undefined;
      return policy.guidance ?? UNTRUSTED_OUTPUT_DEFAULT_GUIDANCE;
    },
    validate: (input, context) => {
      const parsed = getInputSchema().safeParse(input);
      if (!parsed.success) return { valid: false, message: describeIssues(parsed.error.issues) };
      return definition.validateInput?.(parsed.data as z.output<Schema>, context) ?? { valid: true };
    },
    execute: (input, context) =>
      stoppable(definition.name, definition.call(input as z.output<Schema>, context), context),
  };
}

/** Each word of it is paid for in every call: what says nothing to the model is left out. */
function describeSchema(schema: z.ZodObject): Record<string, unknown> {
  const { $schema: _, ...described } = z.toJSONSchema(schema, {
    io: "input",
    unrepresentable: "any",
    override({ jsonSchema }) {
      // The largest safe integer is no limit that anybody means.
      if (jsonSchema.maximum === Number.MAX_SAFE_INTEGER) delete jsonSchema.maximum;
    },
  });
  return described;
}

function describeIssues(issues: { path: PropertyKey[]; message: string }[]): string {
  return `Invalid input: ${issues.map(({ path, message }) => `${path.map(String).join(".")}: ${message}`).join("; ")}`;
}

/** Stops at the next progress value after an abort: a tool that watches no signal itself is stopped here. */
async function* stoppable(name: string, stream: ToolStream, context: ToolContext): ToolStream {
  let hasEnded = false;
  try {
    while (true) {
      const next = await stream.next();
      if (next.done) {
        hasEnded = true;
        return next.value;
      }
      if (context.abortSignal.aborted) throw new Error(`Tool ${name} aborted`);
      yield next.value;
    }
  } finally {
    // The failure that brought us here is the one to report, not what the closing says.
    if (!hasEnded) await stream.return(undefined).catch(() => undefined);
  }
}
