/** The form in which two spellings of a file name count as the same: letters, digits and dots, without case. */
export function normalizeFilename(name: string): string {
  return name
    .normalize("NFC")
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{Nd}.]/gu, "");
}
