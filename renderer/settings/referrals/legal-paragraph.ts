/** How a paragraph of a legal text begins, which decides how it is set. */
export type Beginning = { isSubclause: boolean; lead: string; rest: string };

/** "(a) …", "(iv) …" */
const SUBCLAUSE = /^\([a-z]{1,4}\)\s/;
/** "4.6 …", with a caption of its own where there is one: "4.6 Firm credit. …" */
const CLAUSE = /^(\d+(?:\.\d+)+)\s+(?:([^.]{1,60}\.)(?=\s))?/;

export function beginningOf(text: string): Beginning {
  if (SUBCLAUSE.test(text)) return { isSubclause: true, lead: "", rest: text };
  const [, number, caption] = CLAUSE.exec(text) ?? [];
  if (!number) return { isSubclause: false, lead: "", rest: text };
  // "4.1 Fee means …" begins a definition.
  const lead = caption && !caption.includes("means") ? `${number} ${caption}` : number;
  const after = text.slice(number.length).trimStart();
  return { isSubclause: false, lead, rest: lead === number ? ` ${after}` : after.slice(caption?.length) };
}

/** The title, its date and its version stand above the text already. */
export function withoutTitleBlock(text: string): string {
  const lines = text.split("\n");
  const isTitle = (line: string) => !line || /^#(?!#)/.test(line) || /^\**(?:Effective date|Version):/.test(line);
  const begin = lines.findIndex((line) => !isTitle(line.trim()));
  return begin < 0 ? "" : lines.slice(begin).join("\n");
}
