/** Keeps each request under the sizes that the gateway takes, by leaving out the oldest images. */
import type {
  EngineBlock,
  EngineMessage,
  QueryConfig,
  QueryState,
  QueryUpdate,
  ToolImage,
  ToolResultBlock,
} from "../conversation";
import { toolDescription } from "../tool-registry";
import { mapResults } from "./compaction";
import { blockJson, estimateContextTokens } from "./estimate";
import { createRunningTotal } from "./running-total";

const MIB = 1024 * 1024;
export const IMAGE_BYTE_BUDGET = 20 * MIB;
/**
 * Covers the system prompt, tools, texts and images together. With images at their full 20 MiB, 8
 * MiB remain for everything else; beyond that, images go even though their own budget is kept.
 */
export const REQUEST_BYTE_BUDGET = 28 * MIB;
/**
 * This and the next two are flat allowances for the JSON around the data itself: an image of 1000
 * characters counts as 1120 bytes.
 */
const IMAGE_ENVELOPE_BYTES = 120;
const BLOCK_ENVELOPE_BYTES = 64;
const MESSAGE_ENVELOPE_BYTES = 16;
/** Line breaks and quotes grow when a text becomes JSON. */
const TEXT_GROWTH = 1.05;
const UNSERIALISABLE_BLOCK_BYTES = 1024;
const UNSERIALISABLE_SCHEMA_BYTES = 2048;

/**
 * `imageBytes` is already contained in `totalBytes`, so the two must not be added up.
 */
export type RequestMeasure = { totalBytes: number; imageBytes: number; imageCount: number };
export type ByteBudgets = { imageBudget?: number; totalBudget?: number };
export type ShedOutcome = {
  /** Absent when nothing had to go. */
  messages?: EngineMessage[];
  before: RequestMeasure;
  after: RequestMeasure;
  imagesDropped: number;
};

/** Replaces the history when images had to go, and says what that freed. */
export function shedForByteBudget(
  state: QueryState,
  config: QueryConfig,
  budgets: ByteBudgets = {},
): Extract<QueryUpdate, { type: "compaction" }> | undefined {
  const fixedBytes = fixedRequestBytes(state, config);
  const { messages, before, after, imagesDropped } = shedImagesToByteBudget(state.messages, { fixedBytes, ...budgets });
  if (!messages) return undefined;
  // Has to be taken before the lighter history is assigned, as the tokens freed are the difference
  // between the two.
  const tokensBefore = estimateContextTokens(state.messages);
  state.messages = messages;
  console.warn(
    `[chat] request byte budget: dropped ${imagesDropped} oldest image(s) — ~${inMib(before.totalBytes)} MB → ~${inMib(after.totalBytes)} MB (images ${inMib(before.imageBytes)} → ${inMib(after.imageBytes)} MB, ${after.imageCount} kept)`,
  );
  const tokensFreed = Math.max(0, tokensBefore - estimateContextTokens(messages));
  return { type: "compaction", strategy: "image-bytes", tokensFreed, imagesDropped };
}

/**
 * Works out the excess over each budget, then walks from the oldest message on and drops image
 * after image until neither excess is above zero. The messages passed in are not changed.
 */
export function shedImagesToByteBudget(
  messages: readonly EngineMessage[],
  budget: ByteBudgets & { fixedBytes: number },
): ShedOutcome {
  const { fixedBytes, imageBudget = IMAGE_BYTE_BUDGET, totalBudget = REQUEST_BYTE_BUDGET } = budget;
  const before = measureRequest(messages, fixedBytes);
  let imageExcess = before.imageBytes - imageBudget;
  let totalExcess = before.totalBytes - totalBudget;
  let imagesDropped = 0;
  let replies = 0;

  // The calls share both excesses, so they must come in history order. With three images of 1120
  // bytes and an image budget of 3359 the excess is 1; dropping the first makes it -1119, and the
  // other two stay.
  const shed = (result: ToolResultBlock): ToolResultBlock => {
    const kept: ToolImage[] = [];
    const notes: string[] = [];
    for (const image of result.images ?? []) {
      if (imageExcess <= 0 && totalExcess <= 0) {
        kept.push(image);
        continue;
      }
      imageExcess -= bytesOfImage(image);
      totalExcess -= bytesOfImage(image);
      // An image from before the first assistant reply is said to be from turn 1, not turn 0.
      notes.push(omittedImageNote(Math.max(1, replies), image.pageNumber));
    }
    // Returning the same object lets `mapResults` return the same message too.
    if (notes.length === 0) return result;
    imagesDropped += notes.length;
    // The `images` key is removed altogether and comes back only when some are kept.
    const { images: _, ...rest } = result;
    return {
      ...rest,
      content: [result.content, ...notes].filter((piece) => piece !== "").join("\n"),
      imagesOmitted: (result.imagesOmitted ?? 0) + notes.length,
      ...(kept.length > 0 && { images: kept }),
    };
  };

  if (imageExcess <= 0 && totalExcess <= 0) return { before, after: before, imagesDropped };
  const lighter = messages.map((message) => {
    if (message.role === "assistant") replies++;
    return imageExcess > 0 || totalExcess > 0 ? mapResults(message, shed) : message;
  });
  // The request is over budget but holds no image to drop. Without `messages` in the outcome,
  // `shedForByteBudget` leaves the state alone.
  if (imagesDropped === 0) return { before, after: before, imagesDropped };
  return { messages: lighter, before, after: measureRequest(lighter, fixedBytes), imagesDropped };
}

/** `fixedBytes` stands for what the history does not hold: the system prompt and the tools. */
export function measureRequest(messages: readonly EngineMessage[], fixedBytes: number): RequestMeasure {
  const { textBytes, imageBytes, imageCount } = measureHistory(messages);
  return { totalBytes: fixedBytes + textBytes + imageBytes, imageBytes, imageCount };
}

/**
 * Works on a copy of the running total, so that the starting object given here is never changed.
 */
const measureHistory = createRunningTotal({ textBytes: 0, imageBytes: 0, imageCount: 0 }, (total, { content }) => {
  const sum = { ...total, textBytes: total.textBytes + MESSAGE_ENVELOPE_BYTES };
  if (typeof content === "string") {
    sum.textBytes += bytesOfText(content);
    return sum;
  }
  for (const block of content) {
    sum.textBytes += bytesOfBlock(block);
    for (const image of block.type === "tool-result" ? (block.images ?? []) : []) {
      sum.imageBytes += bytesOfImage(image);
      sum.imageCount++;
    }
  }
  return sum;
});

/**
 * A tool result is measured by its text, because its JSON would count the image data a second
 * time. Other blocks are measured as JSON, where escaping is already included and `TEXT_GROWTH` is
 * not needed.
 */
function bytesOfBlock(block: EngineBlock): number {
  if (block.type === "tool-result") return bytesOfText(block.content) + BLOCK_ENVELOPE_BYTES;
  const json = blockJson(block);
  return json === undefined ? UNSERIALISABLE_BLOCK_BYTES : utf8Length(json) + BLOCK_ENVELOPE_BYTES;
}

export function fixedRequestBytes(state: QueryState, config: QueryConfig): number {
  let bytes = utf8Length(config.systemPrompt);
  for (const tool of state.tools.values()) {
    bytes += utf8Length(tool.name) + utf8Length(toolDescription(tool)) + schemaBytes(tool.getJsonSchema());
  }
  return bytes;
}

export const utf8Length = (text: string): number => Buffer.byteLength(text);

export function omittedImageNote(turn: number, page?: number): string {
  const image = page === undefined ? "image" : `page ${page} image`;
  return `[${image} from turn ${turn} omitted to keep the request under the size limit — view the page again if needed]`;
}

/**
 * Keyed by object identity: a schema is measured once as long as the tool returns the same object,
 * and one changed in place keeps its old size. The weak keys do not hold schemas in memory.
 */
const measuredSchemas = new WeakMap<object, number>();

function schemaBytes(schema: Record<string, unknown>): number {
  let bytes = measuredSchemas.get(schema);
  if (bytes === undefined) {
    // `JSON.stringify` throws on cycles and BigInts; the flat size used instead is remembered as
    // well.
    try {
      bytes = utf8Length(JSON.stringify(schema));
    } catch {
      bytes = UNSERIALISABLE_SCHEMA_BYTES;
    }
    measuredSchemas.set(schema, bytes);
  }
  return bytes;
}

const bytesOfText = (text: string) => Math.ceil(utf8Length(text) * TEXT_GROWTH);
/**
 * One character is taken as one byte, which holds for base64.
 */
const bytesOfImage = (image: ToolImage) => image.data.length + IMAGE_ENVELOPE_BYTES;
const inMib = (bytes: number) => (bytes / MIB).toFixed(1);
