/** The checklist of a skill: what every document of its kind must contain. */

export type ChecklistItem =
  | {
      kind: "auto";
      pattern: RegExp;
      text: string /** One of the papers filed together has it for all. */;
      isShared?: true;
    }
  | { kind: "review"; text: string };
/** Without a condition the items hold for every document. */
type Section = { when?: RegExp; title?: RegExp; items: ChecklistItem[] };
type Paper = {
  title: string;
  text: string /** Of the papers that are filed with it, itself included. */;
  filing: string;
};

/** "When" looks at the whole text; "Title" tells a motion from the memorandum that speaks of it. */
const CONDITION = /^##\s*(When|Title):\s*\/(.*)\/([a-z]*)$/;
const AUTO = /^-\s*\[(auto|filing):\/(.*)\/([a-z]*)\]\s*(.*)$/;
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
    const [, place, condition = "", conditionFlags = ""] = CONDITION.exec(line) ?? [];
    const [, scope, auto = "", autoFlags = "", autoText = ""] = AUTO.exec(line) ?? [];
    const [, reviewText] = REVIEW.exec(line) ?? [];
    if (place !== undefined) {
      section = { [place === "Title" ? "title" : "when"]: compile(condition, conditionFlags) ?? NEVER, items: [] };
      sections.push(section);
    } else if (scope !== undefined) {
      const pattern = compile(auto, autoFlags);
      const isShared = scope === "filing" && { isShared: true as const };
      section.items.push(
        pattern ? { kind: "auto", pattern, text: autoText, ...isShared } : { kind: "review", text: autoText },
      );
    } else if (reviewText !== undefined) section.items.push({ kind: "review", text: reviewText });
  }
  return sections;
}

/** The items of every section whose condition the document meets. */
export function applicableItems(sections: readonly Section[], paper: Pick<Paper, "title" | "text">): ChecklistItem[] {
  return sections
    .filter(({ when, title }) => (!when || isFound(when, paper.text)) && (!title || isFound(title, paper.title)))
    .flatMap(({ items }) => items);
}

export function runAutoChecks(items: readonly ChecklistItem[], { text, filing }: Pick<Paper, "text" | "filing">) {
  const missing: string[] = [];
  const review: string[] = [];
  for (const item of items) {
    if (item.kind === "review") review.push(item.text);
    else if (!isFound(item.pattern, item.isShared ? filing : text)) missing.push(item.text);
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

/** A lawyer who leaves a gap open has decided so: it is told again only when it had been closed in between. */
export function createToldGaps() {
  const toldOf = new Map<string, ReadonlySet<string>>();
  return {
    /** `noteTold` is for when the user can read them. `unjudged` are items of which nobody knows whether they are closed. */
    findNews(
      paper: string,
      gaps: readonly string[],
      items: readonly ChecklistItem[],
      unjudged: readonly string[] = [],
    ): { news: string[]; noteTold: () => void } {
      // The reviewing model gives its reasons in other words each time.
      const keyOf = (gap: string) => items.find(({ text }) => gap.startsWith(text))?.text ?? gap;
      const told = toldOf.get(paper) ?? new Set();
      const open = new Set([...gaps.map(keyOf), ...unjudged]);
      const stillOpen = [...told].filter((gap) => open.has(gap));
      toldOf.set(paper, new Set(stillOpen));
      return {
        news: gaps.filter((gap) => !told.has(keyOf(gap))),
        noteTold: () => toldOf.set(paper, new Set([...stillOpen, ...gaps.map(keyOf)])),
      };
    },
  };
}
