/** The checklist of a skill: what every document of its kind must contain. */

export type ChecklistItem = { kind: "auto"; pattern: RegExp; text: string } | { kind: "review"; text: string };
type Section = { /** None: the items hold for every document. */ when?: RegExp; items: ChecklistItem[] };

const WHEN = /^##\s*When:\s*\/(.*)\/([a-z]*)$/;
const AUTO = /^-\s*\[auto:\/(.*)\/([a-z]*)\]\s*(.*)$/;
const REVIEW = /^-\s*\[review\]\s*(.*)$/;
const NEVER = /(?!)/;

export function parseChecklist(text: string, onBadPattern: (error: unknown) => void): Section[] {
  const compile = (pattern: string, flags: string): RegExp | undefined => {
    try {
      return new RegExp(pattern, flags);
    } catch (error) {
      onBadPattern(error);
      return undefined;
    }
  };
  let section: Section = { items: [] };
  const sections = [section];
  for (const line of logicalLines(text).map((each) => each.trim())) {
    const [, when, whenFlags = ""] = WHEN.exec(line) ?? [];
    const [, auto, autoFlags = "", autoText = ""] = AUTO.exec(line) ?? [];
    const [, reviewText] = REVIEW.exec(line) ?? [];
    if (when !== undefined) {
      section = { when: compile(when, whenFlags) ?? NEVER, items: [] };
      sections.push(section);
    } else if (auto !== undefined) {
      const pattern = compile(auto, autoFlags);
      section.items.push(pattern ? { kind: "auto", pattern, text: autoText } : { kind: "review", text: autoText });
    } else if (reviewText !== undefined) section.items.push({ kind: "review", text: reviewText });
  }
  return sections;
}

/** The items of every section whose condition the document meets. */
export function applicableItems(sections: readonly Section[], document: string): ChecklistItem[] {
  return sections.filter(({ when }) => !when || isFound(when, document)).flatMap(({ items }) => items);
}

export function runAutoChecks(items: readonly ChecklistItem[], document: string) {
  const missing: string[] = [];
  const review: string[] = [];
  for (const item of items) {
    if (item.kind === "review") review.push(item.text);
    else if (!isFound(item.pattern, document)) missing.push(item.text);
  }
  return { missing, review };
}

/** A pattern with the flag "g" would go on where it stopped. */
const isFound = (pattern: RegExp, document: string) => document.search(pattern) >= 0;

/** An indented line below an item goes on with it. */
export function logicalLines(text: string): string[] {
  const lines: string[] = [];
  for (const line of text.split(/\r?\n/)) {
    const isContinuation = /^\s+\S/.test(line) && !/^\s+(?:-\s*\[|##)/.test(line);
    const last = lines.at(-1);
    if (isContinuation && last !== undefined && /^\s*-\s*\[/.test(last))
      lines[lines.length - 1] = `${last} ${line.trim()}`;
    else lines.push(line);
  }
  return lines;
}
