/** How the firm's usage reports read. */
import { capitalized } from "../../../shared/text/capitalized";

/** Several names stand for the same category: earlier reports named the model's own counters. */
export const CATEGORY_LABELS: Partial<Record<string, string>> = {
  ai_context: "AI — reading & context",
  ai_output: "AI — drafting & answers",
  ai_context_reuse: "AI — context reuse",
  ai_context_prep: "AI — context preparation",
  anthropic_input_tokens: "AI — reading & context",
  anthropic_output_tokens: "AI — drafting & answers",
  anthropic_cache_read: "AI — context reuse",
  anthropic_cache_write: "AI — context preparation",
  ocr_pages: "Document processing (OCR)",
  storage_gb_month: "Storage",
  web_search: "Web Search — searches",
  web_capture: "Web Search — pages captured",
};

/** Categories whose number of units means something to a reader. */
export const UNIT_VISIBLE_CATEGORIES: ReadonlySet<string> = new Set([
  "ocr_pages",
  "storage_gb_month",
  "web_search",
  "web_capture",
]);

/**
 * A category without a label still reads as words: its underscores become spaces, as in "new_kind"
 * to "new kind", before capitalized gets it.
 */
export function formatCategory(category: string): string {
  const words = category.replaceAll("_", " ");
  return CATEGORY_LABELS[category] ?? capitalized(words);
}

/**
 * Rounding must not hide a small part or make a large one look complete. So 1 of 300 reads "<1%"
 * instead of 0%, 996 of 1000 reads ">99%" instead of 100%, and 100% is kept for a part that
 * reaches the whole. Zero or negative input gives a dash, which also avoids dividing by 0.
 */
export function formatShare(part: number, whole: number): string {
  if (whole <= 0 || part <= 0) return "—";
  const percent = (part / whole) * 100;
  if (percent < 1) return "<1%";
  return percent > 99 && part < whole ? ">99%" : `${Math.round(percent)}%`;
}

/**
 * An empty name counts as missing, so the email takes its place, and then the fixed text.
 */
export function memberLabel(member: { userId: string | null; name?: string; email?: string }): string {
  if (member.userId === null) return "Unattributed (firm jobs)";
  return member.name || member.email || "Unknown member";
}

const FEATURE_LABELS: Partial<Record<string, string>> = {
  chat_default: "Chats",
  vision_ingest: "Document ingest",
  manifest: "Document indexing",
  quality_check: "Quality checks",
  prompt_enhancer: "Ask box",
  intake_synthesis: "Matter intake",
  intake_read: "New client intake",
  web_search_planner: "Web Search",
};

/**
 * A missing or empty feature reads "Other"; an unlisted one keeps its own words with spaces for
 * underscores, and isn't capitalized as categories are.
 */
export const featureLabel = (feature: string | undefined): string =>
  feature ? (FEATURE_LABELS[feature] ?? feature.replaceAll("_", " ")) : "Other";
