/** Takes fields from what a model or another service answered: whatever is there, of the form and length that we keep. */
import { cutText } from "../../shared/text/cut-text";

export const keptText = (value: unknown, longest: number): string | undefined =>
  typeof value === "string" && value.trim() ? cutText(value.trim(), longest) : undefined;

export const keptRows = (value: unknown, most: number): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter((row) => typeof row === "object" && row !== null).slice(0, most) : [];
