/** Word search of the local law: what counts as a hit, which hits come first, and the words shown of each. */

const SNIPPET_CHARACTERS = 260;

/** The items that hold every word of the query, those with the words in their title first. */
export function searchTexts<Item>(
  items: Iterable<Item>,
  query: string,
  read: (item: Item) => { title: string; text: string },
  limit = 20,
): { item: Item; snippet: string }[] {
  const words = query.toLowerCase().match(/[\p{L}\d]+/gu) ?? [];
  const found: { item: Item; score: number; snippet: string }[] = [];
  if (words.length === 0) return [];
  for (const item of items) {
    const { title, text } = read(item);
    const heading = title.toLowerCase();
    const body = text.toLowerCase();
    if (!words.every((word) => heading.includes(word) || body.includes(word))) continue;
    const score = words.filter((word) => heading.includes(word)).length * 10 - text.length / 100_000;
    found.push({ item, score, snippet: snippetOf(text, body, words) });
  }
  return found
    .sort((a, b) => b.score - a.score)
    .slice(0, limit)
    .map(({ item, snippet }) => ({ item, snippet }));
}

function snippetOf(text: string, body: string, words: string[]): string {
  const first = Math.min(...words.map((word) => body.indexOf(word)).filter((at) => at >= 0), text.length);
  const start = first < 80 || first === text.length ? 0 : text.lastIndexOf(" ", first - 60) + 1;
  const snippet = text.slice(start, start + SNIPPET_CHARACTERS).replace(/\s+/g, " ");
  return `${start > 0 ? "…" : ""}${snippet.trim()}${start + SNIPPET_CHARACTERS < text.length ? "…" : ""}`;
}
