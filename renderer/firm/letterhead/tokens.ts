/** Which placeholders a letterhead may hold, such as “[Recipient Name]”, and what stands there in a letter. */
export const TOKEN_VOCABULARY = [
  ["[Recipient Name]", "The addressee of the letter"],
  ["[Month D, YYYY]", "The letter's date"],
  ["[Matter Name]", "The matter the letter concerns"],
  ["[Case No. / File No.]", "The case or file number"],
  ["[Attorney Name]", "The signing attorney"],
  ["[Client Name]", "The client the firm represents"],
] as const;

/**
 * A key marks a placeholder that is known. Without one, the place decides: found only in the body
 * it goes away with the model text, but a single header or footer among its locations makes it
 * “Not recognized”.
 */
export function tokenHint({ key, locations }: { key?: string; locations: readonly string[] }): string {
  if (key) return `Filled in automatically (${locations.join(", ")})`;
  return locations.every((place) => place === "body")
    ? "In the model body — replaced by the letter's content"
    : "Not recognized — left as-is on generated letters";
}

/**
 * Counts in steps of 1024, so 1,572,864 bytes read “1.5 MB”. Small files never show as zero: 200
 * bytes become “1 KB”.
 */
export const formatBytes = (bytes: number): string =>
  bytes >= 1024 ** 2 ? `${(bytes / 1024 ** 2).toFixed(1)} MB` : `${Math.max(1, Math.round(bytes / 1024))} KB`;
