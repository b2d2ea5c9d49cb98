/** The readable words of a page, line by line, without running or loading anything of it. */

const UNSEEN = new Set("script style noscript template svg iframe object select".split(" "));
const BLOCKS = new Set(
  (
    "address article aside blockquote br caption dd div dl dt fieldset figcaption figure footer form h1 h2 h3 h4 h5 h6 " +
    "header hr li main nav ol p pre section table tbody tfoot thead title tr ul"
  ).split(" "),
);
/**
 * The sticky flag makes this match only at lastIndex, so readHtml sets that before each exec. A
 * "<" with no letter behind it or its slash gives no name.
 */
const TAG_NAME = /<\/?([a-z][\w-]*)/iy;
const LINK = /\shref\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/i;
const MAX_TAG_LENGTH = 10_000;
const NAMED: Record<string, string> = {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  apos: "'",
  nbsp: " ",
  sect: "§",
  para: "¶",
  mdash: "—",
  ndash: "–",
  hellip: "…",
  lsquo: "‘",
  rsquo: "’",
  ldquo: "“",
  rdquo: "”",
  copy: "©",
  reg: "®",
  trade: "™",
  deg: "°",
  frac12: "½",
  eacute: "é",
  middot: "·",
  bull: "•",
};

export type ReadPage = { title: string; text: string; links: string[] };

/** Goes through the page once, whatever it holds: a page written to keep its reader busy gains nothing. */
export function readHtml(html: string): ReadPage {
  const pieces: string[] = [];
  const links: string[] = [];
  let title = "";
  let at = 0;
  // Each branch moves `at` behind `open`, so the loop ends on any input.
  while (at < html.length) {
    const open = indexOr(html, "<", at, html.length);
    pieces.push(html.slice(at, open).replace(/\s+/g, " "));
    if (html.startsWith("<!--", open)) {
      // Searching from `open` itself lets "<!-->" close at once. With no "-->" the sum lies past
      // the end, and the rest of the page is dropped.
      at = indexOr(html, "-->", open, html.length) + 3;
      continue;
    }
    TAG_NAME.lastIndex = open;
    const name = TAG_NAME.exec(html)?.[1]?.toLowerCase();
    // A "<" as in "a < b" is kept as text; declarations such as "<!doctype html>" fall through and
    // are skipped up to their ">".
    if (!name && !/[!?/]/.test(html[open + 1] ?? "")) {
      pieces.push(html.slice(open, open + 1));
      at = open + 1;
      continue;
    }
    at = indexOr(html, ">", open, html.length) + 1;
    if (!name) continue;
    const isOpening = html[open + 1] !== "/";
    if (isOpening && UNSEEN.has(name)) at = endOf(html, name, at);
    // The first title that isn't empty wins. `at` stays where it is, so the title's words also
    // appear in the text.
    if (isOpening && name === "title") title ||= html.slice(at, indexOr(html, "<", at, html.length));
    if (isOpening && name === "a") links.push(...linkOf(html.slice(open, Math.min(at, open + MAX_TAG_LENGTH))));
    // Opening and closing tags both break the line; the surplus blank lines are folded at the end.
    if (BLOCKS.has(name)) pieces.push("\n");
    else if (!isOpening && (name === "td" || name === "th")) pieces.push("\t");
  }
  // Decoding waits until the tags are gone, so "&lt;b&gt;" ends up as the visible words "<b>" and
  // isn't taken for a tag.
  const lines = decode(pieces.join("")).split("\n");
  const text = lines.map((line) => line.replace(/[^\S\t]+/g, " ").trim()).join("\n");
  return { title: decode(title).replace(/\s+/g, " ").trim(), text: text.replace(/\n{3,}/g, "\n\n").trim(), links };
}

function indexOr(text: string, wanted: string, from: number, otherwise: number): number {
  const at = text.indexOf(wanted, from);
  return at < 0 ? otherwise : at;
}

/** Behind the closing tag of something that is not shown; as in a browser, without one it goes on to the end. */
function endOf(html: string, name: string, from: number): number {
  // The bounded repeat keeps a "</script" without its ">" from costing a scan to the end at every
  // attempt.
  const closing = new RegExp(`</${name}[^>]{0,100}>`, "gi");
  closing.lastIndex = from;
  return closing.exec(html) ? closing.lastIndex : html.length;
}

function linkOf(tag: string): string[] {
  // Only the group for the quoting style in use is filled. An empty href yields no link.
  const [, ...forms] = LINK.exec(tag) ?? [];
  const address = forms.find(Boolean);
  return address ? [decode(address)] : [];
}

function decode(text: string): string {
  return text.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|([a-z]\w{1,8}));/gi, (whole, hex, decimal, name) => {
    if (name) return NAMED[name] ?? NAMED[name.toLowerCase()] ?? whole;
    // "&#x41;" is read in base 16 and "&#65;" in base 10; both give 65, "A".
    const code = Number.parseInt(hex ?? decimal, hex ? 16 : 10);
    // Beyond 0x10ffff String.fromCodePoint would throw, so such numbers vanish, as zero does.
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : "";
  });
}
