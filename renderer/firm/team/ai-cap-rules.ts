/** How a member's monthly AI limit is read from what was typed, and how it is shown. */

/** A limit as somebody types it: cents, null for none, undefined when it is no amount. */
export function parseLimit(text: string): number | null | undefined {
  const typed = text.trim().replace(/^\$\s*/, "");
  if (!typed) return null;
  const [amount = ""] = /^\d{1,3}(?:,\d{3})+(?!\d)/.exec(typed) ?? [];
  const dollars = Number.parseFloat(amount.replaceAll(",", "") + typed.slice(amount.length));
  return dollars >= 0 && Number.isFinite(dollars) ? Math.round(Number((dollars * 100).toFixed(6))) : undefined;
}

export const limitLabel = (cents: number | null | undefined): string =>
  cents === null || cents === undefined
    ? "No extra limit"
    : `$${(cents / 100).toLocaleString("en-US", { maximumFractionDigits: 3 })}/mo`;
