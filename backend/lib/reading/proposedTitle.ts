/** Names that scanners, phones and mail programs give. */
const isNameless = (filename: string) =>
  /^(?:scan|img|image|doc(?:ument)?|untitled|attachment)?[\s_\d()-]*\.\w+$/i.test(filename);

/** The first line of a paper whose file name says nothing of it. */
export function proposedTitle(filename: string, firstPage = ""): string | undefined {
  if (!isNameless(filename)) return undefined;
  const line = firstPage.split("\n").find((text) => /[a-z]{3}/i.test(text));
  return line && line.trim().length <= 120 ? line.trim() : undefined;
}
