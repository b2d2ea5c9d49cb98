/** Changes the properties of a run by what has changed in the marks of its words. */
import { escapeXml } from "../../xml";
import type { EditorNode } from "../to-sections";
import type { TextLook } from "../word-look";
import { MARKERS } from "../word-shown";
import { setProperties } from "./properties";

type Marks = NonNullable<EditorNode["marks"]>;

/**
 * Switching off writes the property with a 0 instead of leaving it out, because a style could
 * still switch it on: `yes("b")(false)` gives `<w:b w:val="0"/>`.
 */
const yes = (name: string) => (isOn: boolean) => `<w:${name}${isOn ? "" : ' w:val="0"'}/>`;

/**
 * Single and double strike share one mark, so whichever way it changes, the double one is taken
 * out.
 */
const SWITCHES: [mark: string, properties: Record<string, (isOn: boolean) => string>][] = [
  ["bold", { "w:b": yes("b") }],
  ["italic", { "w:i": yes("i") }],
  ["underline", { "w:u": (isOn) => `<w:u w:val="${isOn ? "single" : "none"}"/>` }],
  ["strike", { "w:strike": yes("strike"), "w:dstrike": () => "" }],
];

/** `look`: what stands in `w:rPr`. */
export function restyle(look: string, before: Marks, after: Marks): string {
  // Gathers only what differs between the two sets of marks; all else in `look` stays as the file
  // has it.
  const changes: Record<string, string> = {};
  const has = (marks: Marks, type: string) => marks.some((mark) => mark.type === type);
  for (const [mark, properties] of SWITCHES) {
    if (has(before, mark) === has(after, mark)) continue;
    for (const [name, write] of Object.entries(properties)) changes[name] = write(has(after, mark));
  }
  // Words that lead nowhere don't look as if they did.
  if (has(before, "linkText") && !has(after, "linkText")) changes["w:rStyle"] = "";
  const [old, now] = [before, after].map((marks) => marks.find(({ type }) => type === "textLook")?.attrs ?? {}) as [
    TextLook,
    TextLook,
  ];
  // A missing value and null count as the same, so a mark that merely spells out its nulls changes
  // nothing.
  const isNew = (name: keyof TextLook) => (old[name] ?? undefined) !== (now[name] ?? undefined);
  if (isNew("font")) {
    const face = now.font && escapeXml(now.font);
    changes["w:rFonts"] = face ? `<w:rFonts w:ascii="${face}" w:hAnsi="${face}" w:cs="${face}"/>` : "";
  }
  // Word counts sizes in half points: 10.5 becomes 21. Without a size both properties go, and the
  // style's size holds again.
  if (isNew("size")) {
    const size = now.size && Math.round(now.size * 2);
    for (const name of ["w:sz", "w:szCs"]) changes[name] = size ? `<${name} w:val="${size}"/>` : "";
  }
  if (isNew("color")) changes["w:color"] = now.color ? `<w:color w:val="${hex(now.color)}"/>` : "";
  if (isNew("back") || (now.back && isNew("color"))) {
    // On a black ground letters without a colour are printed in white, and under a black marker they stay hidden.
    const marker = Object.keys(MARKERS).find((name) => MARKERS[name] === now.back);
    // The ground is written either as a named marker or as shading, and the other one is taken
    // out, so that the two can't contradict each other.
    changes["w:highlight"] = marker ? `<w:highlight w:val="${marker}"/>` : "";
    changes["w:shd"] = now.back && !marker ? shading(now.back) : "";
  }
  // The two kinds of capitals exclude each other; setting one removes the other.
  if (isNew("caps")) {
    changes["w:caps"] = now.caps === "all" ? "<w:caps/>" : "";
    changes["w:smallCaps"] = now.caps === "small" ? "<w:smallCaps/>" : "";
  }
  return setProperties("w:rPr", look, changes);
}

export const shading = (color: string) => `<w:shd w:val="clear" w:color="auto" w:fill="${hex(color)}"/>`;

/**
 * "#1f3a5f" becomes "1F3A5F", as Word writes its colours, without the sign in front.
 */
const hex = (color: string) => color.replace(/[^0-9a-f]/gi, "").toUpperCase();
