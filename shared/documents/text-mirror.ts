/**
 * The extracted text of a matter's documents, kept as files in its workspace. The window and the desktop process write
 * the same ones, whichever needs a text first.
 */
import { TOLVO_TEXT_DIR } from "../workspace-paths";

/**
 * A copy bears the time of the version that it holds. So it is known to be old, or to be another document's that had the
 * path before, whatever the clock of this computer says.
 */
export const copyTime = (versionTime: number): number => Math.round(versionTime);

export const textMirrorPath = (path: string): string => `${TOLVO_TEXT_DIR}/${path}.txt`;

/** `goesOn`, on the last page of an answer: more follow. */
export type ExtractedPage = { pageNumber: number; text?: string; goesOn?: true };

/** The pages with the markers by which quotations name them; nothing when there is no text, or no more right to it. */
export async function readMirrorText(
  read: (startPage: number) => Promise<ExtractedPage[] | null>,
): Promise<string | undefined> {
  const pages: string[] = [];
  for (let start = 1; ; ) {
    const found = await read(start);
    if (!found) return undefined; // Half a text would pass for the whole.
    for (const { pageNumber, text = "" } of found) pages.push(`[p.${pageNumber}]\n${text}`);
    const last = found.at(-1);
    if (!last?.goesOn) break;
    start = last.pageNumber + 1;
  }
  return pages.length > 0 ? pages.join("\n\n") : undefined;
}
