/** A tool's result as the model reads it: text, and images beside it. */
import type { QueryState, ToolImage } from "../conversation";
import { createFenceId, fenceUntrustedContent } from "../fence";
import type { Tool } from "../tool";

export function resultForModel(tool: Tool, result: unknown, state: QueryState) {
  const images = extractToolImages(result);
  // A string goes out as it is. The JSON loses its image list only when at least one entry was
  // usable, since the images then travel beside the text.
  const text = typeof result === "string" ? result : toJson(images ? stripImages(result as object) : result);
  // Asked about the whole result, images included. Only undefined leaves the text unfenced: an
  // empty guidance still fences it.
  const guidance = tool.untrustedFence(result);
  if (guidance === undefined) return { text, images };
  const fence = { toolName: tool.name, guidance, sessionNonce: state.untrustedFenceNonce, fenceId: createFenceId() };
  return { text: fenceUntrustedContent(text, fence), images };
}

/**
 * Skips entries without a string type and string data, and gives undefined instead of an empty
 * list, so that the caller's truth test works.
 */
export function extractToolImages(result: unknown): ToolImage[] | undefined {
  const images = imagesOf(result).flatMap((image): ToolImage[] => {
    if (typeof image !== "object" || image === null) return [];
    const { mediaType, data, pageNumber } = image as Record<string, unknown>;
    if (typeof mediaType !== "string" || typeof data !== "string") return [];
    return [{ mediaType, data, ...(typeof pageNumber === "number" && { pageNumber }) }];
  });
  return images.length > 0 ? images : undefined;
}

/**
 * Works on a shallow copy: { pages: 2, images: [a, b] } becomes { pages: 2, imagesAttached: 2 }.
 */
export function stripImages(result: object): Record<string, unknown> {
  const { images: _, ...rest } = result as Record<string, unknown>;
  return { ...rest, imagesAttached: imagesOf(result).length };
}

function imagesOf(result: unknown): unknown[] {
  // `in` throws on null and primitives, hence the checks before it.
  const images = typeof result === "object" && result !== null && "images" in result && result.images;
  return Array.isArray(images) ? images : [];
}

/** A tool that returns nothing still has to leave a text. */
const toJson = (value: unknown): string => JSON.stringify(value) ?? "null";
