/**
 * Puts right how the library sets a Word file: the typeface of ordinary paragraphs, the room between those of a list,
 * and signs that need Word's own typefaces.
 */
import type { WordElement } from "./mend-notes";

export type WordStyle = { id?: string | null; target?: string | null; isDefault?: boolean | null };
export type ListLevel = {
  levelText?: string;
  /** What follows the number: a tab, unless it says otherwise. */
  suff?: string;
  pStyle?: Record<string, string>;
  rStyle?: Record<string, string>;
};

/** A paragraph that names no style has the file's ordinary one. The library gives its words none. */
export function nameStyles(roots: readonly WordElement[], styles: readonly WordStyle[]): void {
  const ordinary = styles.find(({ isDefault, target }) => isDefault && target === "p")?.id;
  if (!ordinary) return;
  forEach(roots, (element) => {
    if (element.type === "paragraph") element.styleName ??= ordinary;
  });
}

/** Styles of lists have no room between paragraphs of their own: the library takes that of their ends for all. */
export function closeUp(roots: readonly WordElement[], isClose: (styleId: string) => boolean): void {
  const known = new Map<string, boolean>();
  forEach(roots, ({ children = [] }) => {
    for (const [index, element] of children.entries()) {
      const next = children[index + 1];
      const { type, styleName } = element;
      if (type !== "paragraph" || next?.type !== type || !styleName || next.styleName !== styleName) continue;
      if (!known.has(styleName)) known.set(styleName, isClose(styleName));
      if (!known.get(styleName)) continue;
      element.cssStyle = { ...element.cssStyle, "margin-bottom": "0" };
      next.cssStyle = { ...next.cssStyle, "margin-top": "0" };
    }
  });
}

/** The words behind a number begin where the further lines do. */
export function hangNumbers(lists: readonly ListLevel[]): void {
  for (const level of lists) {
    const room = /^-([\d.]+pt)$/.exec(level.pStyle?.["text-indent"] ?? "")?.[1];
    if (!room || (level.suff ?? "tab") !== "tab") continue;
    const box = { display: "inline-block", "box-sizing": "border-box", "min-width": room, "padding-right": "0.3em" };
    level.rStyle = { ...level.rStyle, ...box, "text-indent": "0" };
  }
}

/** Symbol and Wingdings hold pictures in place of letters, and few machines have them. */
export function mendSigns(roots: readonly WordElement[], lists: readonly ListLevel[]): void {
  forEach(roots, (element) => {
    const { char, font = "" } = element;
    if (element.type === "symbol" && char !== undefined) {
      const sign = signOf(char, font);
      if (sign) Object.assign(element, { type: "text", text: sign });
    } else if (element.text && PRIVATE.test(element.text)) element.text = mendText(element.text, "");
  });
  for (const level of lists) {
    const font = level.rStyle?.["font-family"] ?? "";
    if (!level.levelText || level.levelText.includes("%")) continue;
    const isPictured = PICTURE_FACES.test(font) || PRIVATE.test(level.levelText);
    if (!isPictured) continue;
    level.levelText = mendText(level.levelText, font, "•");
    // Several lists share one record of their look.
    level.rStyle = { ...level.rStyle, "font-family": "inherit" };
  }
}

const PICTURE_FACES = /symbol|wingdings|webdings/i;
const PRIVATE = /[\uf000-\uf0ff]/;
const ALL_PRIVATE = /[\uf000-\uf0ff]/g;

function mendText(text: string, font: string, unknown?: string): string {
  return text.replace(
    PICTURE_FACES.test(font) ? /[^\s]/g : ALL_PRIVATE,
    (sign) => signOf(sign.charCodeAt(0), font) ?? unknown ?? sign,
  );
}

function signOf(code: number, font: string): string | undefined {
  const place = code & 0xff;
  return (/symbol/i.test(font) ? [SYMBOL, WINGDINGS] : [WINGDINGS, SYMBOL]).find((signs) => signs[place])?.[place];
}

/** By their places in the typeface. */
const SYMBOL: Record<number, string> = {
  163: "≤",
  172: "←",
  174: "→",
  176: "°",
  177: "±",
  179: "≥",
  180: "×",
  183: "•",
  184: "÷",
  185: "≠",
  210: "®",
  211: "©",
  212: "™",
};
const WINGDINGS: Record<number, string> = {
  40: "☎",
  42: "✉",
  108: "●",
  110: "■",
  111: "☐",
  113: "☐",
  114: "☐",
  117: "◆",
  118: "❖",
  120: "☒",
  158: "·",
  159: "•",
  161: "○",
  167: "▪",
  168: "☐",
  216: "➢",
  224: "→",
  232: "➔",
  240: "⇨",
  251: "✗",
  252: "✓",
  253: "☒",
  254: "☑",
};

export function forEach(roots: readonly WordElement[], visit: (element: WordElement) => void): void {
  const open = [...roots];
  for (let element = open.pop(); element; element = open.pop()) {
    visit(element);
    open.push(...(element.children ?? []));
  }
}
