/** Opens a Word file and gives the XML of its parts, unless one is larger than any real paper needs. */
import { isUtf8 } from "node:buffer";
import { reportCaught } from "../../shell/report";
import { openZip } from "./zip";

/** The XML of a paper of several thousand pages; more is made to exhaust whoever reads it. */
const MAX_XML_BYTES = 64 * 1024 * 1024;

export type WordParts = {
  names: readonly string[];
  /** The text of a part, or nothing when it is missing or can't be read. */
  text(name: string): string | undefined;
};

export function openWordFile(bytes: Uint8Array): WordParts | undefined {
  const zip = openZip(bytes);
  return (
    zip && {
      names: zip.names,
      text: (name) => {
        const onInflateError = (error: unknown) =>
          reportCaught("deliverable-scan", (error instanceof Error && error.name) || "unknown");
        const data = zip.read(name, onInflateError, MAX_XML_BYTES);
        // Decoded anyway, it would lose the bytes that mean nothing when it is written again.
        return data && isUtf8(data) ? data.toString("utf8") : undefined;
      },
    }
  );
}
