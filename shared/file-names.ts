/** The form in which two spellings of a file name count as the same: letters, digits and dots, without case. */
export function normalizeFilename(name: string): string {
  return name
    .normalize("NFC")
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{Nd}.]/gu, "");
}

/** What lies in every folder and is no document: hidden files, locks of office programs, leavings of systems and tools. */
export function isJunkName(name: string): boolean {
  return /^\.|^~\$|^__MACOSX$|^node_modules$/.test(name) || /^(?:thumbs\.db|desktop\.ini)$/i.test(name);
}
