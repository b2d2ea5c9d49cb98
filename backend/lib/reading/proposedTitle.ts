/** Which title is proposed for a file whose name says nothing, such as “scan_001.pdf”: the first line of its text. */

/** Names that scanners, phones and mail programs give. */
const isNameless = (filename: string) =>
  /^(?:scan|img|image|doc(?:ument)?|untitled|attachment)?[\s_\d()-]*\.\w+$/i.test(filename);

export function proposedTitle(filename: string, firstPage = ""): string | undefined {
  if (!isNameless(filename)) return undefined;
  const line = firstPage.split("\n").find((text) => /[a-z]{3}/i.test(text));
  return line && line.trim().length <= 120 ? line.trim() : undefined;
}
