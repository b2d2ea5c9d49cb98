/** Takes the tags out of a page, and its styles and scripts with what they hold. Entities stay as written. */
export function stripHtmlTags(html: string): string {
  const pieces: string[] = [];
  const closings = { style: createFinder(html, /<\/style\s*>/gi), script: createFinder(html, /<\/script\s*>/gi) };
  let place = 0;
  for (let open = html.indexOf("<"); open >= 0; open = html.indexOf("<", place)) {
    const close = html.indexOf(">", open);
    if (close < 0) break;
    pieces.push(html.slice(place, open));
    place = close + 1;
    const block = /^<(style|script)\b/i.exec(html.slice(open, open + 8))?.[1]?.toLowerCase();
    const end = block && closings[block as keyof typeof closings](place);
    if (end) place = end;
    else pieces.push(" ");
  }
  pieces.push(html.slice(place));
  return pieces.join("");
}

/** Gives the end of the next match; once there is none, the rest is not searched again. */
function createFinder(text: string, pattern: RegExp) {
  let isOver = false;
  return (from: number): number | undefined => {
    if (isOver) return undefined;
    pattern.lastIndex = from;
    if (pattern.test(text)) return pattern.lastIndex;
    isOver = true;
    return undefined;
  };
}
