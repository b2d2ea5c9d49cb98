/** The header of a `SKILL.md`: keys with a text, a number or a list. Nothing nested, nothing folded. */

export type FrontMatter = Record<string, string | number | string[]>;

const FENCE = "---";

export function parseFrontmatter(text: string): { data: FrontMatter; body: string } {
  const lines = text.replaceAll("\r\n", "\n").split("\n");
  // The search starts at the second line, because the opening fence at index 0 would otherwise be
  // found as its own end.
  const end = lines.indexOf(FENCE, 1);
  // A closing line without a line break behind it closes nothing.
  if (lines[0] !== FENCE || end === -1 || end === lines.length - 1) return { data: {}, body: lines.join("\n") };
  return { data: readBlock(lines.slice(1, end)), body: lines.slice(end + 1).join("\n") };
}

function readBlock(lines: string[]): FrontMatter {
  const data: FrontMatter = {};
  let open: { key: string; items: string[] } | undefined;
  for (const line of lines) {
    const item = /^\s+-\s+(.*)$/.exec(line)?.[1];
    // An item needs leading white space and an open key. An unindented "- run" falls through,
    // closes the list and is skipped, so `left:` above it ends up as an empty list.
    if (open && item !== undefined) {
      open.items.push(unquote(item));
      continue;
    }
    if (open) data[open.key] = open.items;
    open = undefined;
    const [, key, written] = /^([A-Za-z_-]+)\s*:(.*)$/.exec(line) ?? [];
    if (key === undefined || written === undefined) continue;
    const value = unquote(written);
    if (value === "" || value === ">") open = { key, items: [] };
    else data[key] = readValue(value);
  }
  if (open && open.items.length > 0) data[open.key] = open.items;
  return data;
}

function readValue(value: string): FrontMatter[string] {
  if (value.startsWith("[") && value.endsWith("]")) {
    return value
      .slice(1, -1)
      .split(",")
      .flatMap((item) => unquote(item) || []);
  }
  // "2" becomes the number 2, while "1.2.3" and "true" stay text. An empty value would turn into 0
  // here, but `readBlock` has already taken it for the start of a list.
  return Number.isNaN(Number(value)) ? value : Number(value);
}

const unquote = (text: string) => text.trim().replace(/^["']/, "").replace(/["']$/, "");
