/**
 * One assistant message while its turn runs: every update of the stream folds into the blocks, events and usage
 * that are stored. States are values: an older one stays as it was, so a write may hold it while the turn goes on.
 */
import type { AgentUpdate, ContentBlock, TokenUsage, ToolEvent } from "../../../shared/chat";
import { shownResult } from "../../../shared/chats/shown-result";
import { foldSegment } from "../../../shared/disk-file-names";
import { baseName } from "../../../shared/file-names";
import { isRecord } from "../../../shared/is-record";
import { askedQuestions } from "./asked-questions";
import { asText, detectGeneratedDocPaths, writtenBy } from "./generated-documents";
import { labelForTool } from "./tool-labels";

export type TurnState = { blocks: ContentBlock[]; toolEvents: ToolEvent[]; usage?: TokenUsage };
export type StepBlock = Extract<ContentBlock, { type: "tool_call" }>;

type Update<Type extends AgentUpdate["type"]> = Extract<AgentUpdate, { type: Type }>;

export const createTurnState = (): TurnState => ({ blocks: [], toolEvents: [] });

export function applyUpdate(state: TurnState, update: AgentUpdate): TurnState {
  switch (update.type) {
    case "token":
      return { ...state, blocks: appendText(state.blocks, update.content) };
    case "tool-call-start":
      return startStep(state, update);
    case "tool-result":
      return finishStep(state, update);
    case "tool-error":
      return {
        ...state,
        blocks: changeStep(state.blocks, update.toolCallId, (step) => ({
          ...step,
          status: update.expected ? "blocked" : "error",
          // Everybody who reads the chat sees this. What follows, such as the firm's playbook, is for the assistant.
          detail: update.error.replace(/\n\n.*/s, ""),
        })),
        toolEvents: [...state.toolEvents, { kind: "error", id: update.toolCallId, error: update.error }],
      };
    case "cost":
      return {
        ...state,
        usage: { inputTokens: update.totalInputTokens, outputTokens: update.totalOutputTokens },
      };
    default:
      return state;
  }
}

/** The blocks as a message keeps them for good: what still ran when it ended did not finish. */
export function finalizeRunningBlocks(blocks: ContentBlock[]): ContentBlock[] {
  return blocks.map((block) =>
    block.type === "tool_call" && block.status === "running" ? { ...block, status: "error" } : block,
  );
}

export const findStep = (blocks: ContentBlock[], id: string): StepBlock | undefined =>
  blocks.find((block): block is StepBlock => block.type === "tool_call" && block.id === id);

function appendText(blocks: ContentBlock[], text: string): ContentBlock[] {
  const last = blocks.at(-1);
  if (last?.type !== "text") return [...blocks, { type: "text", text }];
  return [...blocks.slice(0, -1), { type: "text", text: last.text + text }];
}

function changeStep(blocks: ContentBlock[], id: string, change: (step: StepBlock) => StepBlock): ContentBlock[] {
  return blocks.map((block) => (block.type === "tool_call" && block.id === id ? change(block) : block));
}

/** Most calls are announced twice: while the model still writes them, without input, and again when they run. */
function startStep(state: TurnState, { toolCallId, toolName, toolInput }: Update<"tool-call-start">): TurnState {
  const label = labelForTool(toolName, toolInput);
  const asked = toolName === "askUser" ? askedQuestions(toolInput) : undefined;
  const questions = asked ? { questions: asked } : {};
  const hasInput = isRecord(toolInput) && Object.keys(toolInput).length > 0;
  return {
    ...state,
    blocks: findStep(state.blocks, toolCallId)
      ? changeStep(state.blocks, toolCallId, (step) => ({ ...step, ...(hasInput ? { label } : {}), ...questions }))
      : [...state.blocks, { type: "tool_call", id: toolCallId, toolName, status: "running", label, ...questions }],
    toolEvents: [...state.toolEvents, { kind: "call", id: toolCallId, name: toolName, input: toolInput ?? {} }],
  };
}

function finishStep(state: TurnState, update: Update<"tool-result">): TurnState {
  const { toolCallId: id, toolName, durationMs } = update;
  const result = shownResult(update.result);
  const ending = shellExitOf(toolName, result);
  // A document that could not be had is answered with the way on, not with a failure.
  const hasFailed = field(result, "isUnread") === true || !(ending.exitCode === undefined || ending.exitCode === 0);
  const step = findStep(state.blocks, id);
  const blocks = changeStep(state.blocks, id, (running) => ({
    ...running,
    status: hasFailed ? "error" : "done",
    ...answersOf(running, result),
    ...proposalOf(running, result),
  }));
  return {
    ...state,
    blocks: step ? [...withoutRemoved(blocks, result), ...newDocuments(state, step, result)] : blocks,
    toolEvents: [...state.toolEvents, { kind: "result", id, durationMs, ...ending }],
  };
}

function answersOf(step: StepBlock, result: unknown): Pick<StepBlock, "answers"> {
  const answers = step.toolName === "askUser" ? field(result, "answers") : undefined;
  if (!isRecord(answers)) return {};
  return { answers: Object.entries(answers).map(([question, answer]) => ({ question, answer: asText(answer) })) };
}

function proposalOf(step: StepBlock, result: unknown): Pick<StepBlock, "memoryProposalId"> {
  const memoryId = step.toolName === "remember" && field(result, "proposed") === true && field(result, "memoryId");
  return typeof memoryId === "string" ? { memoryProposalId: memoryId } : {};
}

/** A program may have taken away what an earlier step wrote, or given it another name. */
function withoutRemoved(blocks: ContentBlock[], result: unknown): ContentBlock[] {
  const isWritten = writtenBy(result);
  return blocks.filter((block) => block.type !== "document" || isWritten(block.path));
}

function newDocuments(state: TurnState, step: StepBlock, result: unknown): ContentBlock[] {
  const inputs = state.toolEvents.flatMap((event) =>
    event.kind === "call" && event.id === step.id ? [event.input] : [],
  );
  const input = inputs.findLast((candidate) => asText(candidate).length > "{}".length) ?? inputs.at(-1);
  const known = new Set(state.blocks.flatMap((block) => (block.type === "document" ? [foldSegment(block.path)] : [])));
  return detectGeneratedDocPaths(step, result, input)
    .filter((path) => !known.has(foldSegment(path)))
    .map((path) => ({ type: "document", path, filename: baseName(path) }));
}

/** How a program that the assistant ran ended, for the record. */
export function shellExitOf(toolName: string, result: unknown): { exitCode?: number | null; timedOut?: true } {
  if ((toolName !== "run" && toolName !== "exec") || !isRecord(result)) return {};
  const code = result.code;
  return {
    ...(typeof code === "number" || code === null ? { exitCode: code } : {}),
    ...(result.timedOut === true ? { timedOut: true } : {}),
  };
}

const field = (value: unknown, name: string): unknown => (isRecord(value) ? value[name] : undefined);
