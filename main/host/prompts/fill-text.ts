/**
 * Fills a text file: `{{name}}` is a value; what stands between `{{#name}}` and `{{/name}}` is there only with the
 * value, between `{{^name}}` and `{{/name}}` only without it. A blank value counts as none, and a line that
 * consisted of it alone goes. A value with a line of its own stays as it is; within a line it becomes one line, so that
 * a name that others chose can't begin a section of the prompt.
 */
export type TextValues = Readonly<Record<string, string | boolean | undefined>>;

const TAG_ON_ITS_LINE = /^(\{\{[#^/]\w+\}\})\n/gm;
const SECTION = /\{\{([#^])(\w+)\}\}([\s\S]*?)\{\{\/\2\}\}/g;
const VALUE_ON_ITS_LINE = /^\{\{(\w+)\}\}\n?/gm;
const VALUE = /^\{\{(\w+)\}\}$|\{\{(\w+)\}\}/gm;

export function fillText(file: string, values: TextValues): string {
  const textFor = (name: string): string => {
    if (!(name in values)) throw new Error(`The text asks for "${name}", which nobody gives.`);
    return String(values[name] || "");
  };
  const isGiven = (name: string) => textFor(name).trim() !== "";
  const choose = (text: string): string =>
    text.replace(SECTION, (_section, kind: string, name: string, inside: string) =>
      isGiven(name) === (kind === "#") ? choose(inside) : "",
    );
  return choose(file.replace(TAG_ON_ITS_LINE, "$1"))
    .replace(VALUE_ON_ITS_LINE, (line, name: string) => (isGiven(name) ? line : ""))
    .replace(/\n{3,}/g, "\n\n")
    .trim()
    .replace(VALUE, (_tag, alone?: string, within = "") => (alone ? textFor(alone) : oneLine(textFor(within))));
}

export const oneLine = (text: string): string => text.replace(/\s+/g, " ").trim();
