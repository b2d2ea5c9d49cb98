/** Whether a paper names somebody: as they are on record, or with other middle names or none. */
import { escapeRegExp } from "../../../shared/text/escape-regexp";
import type { Doc } from "../../_generated/dataModel";
import { isCompanyName } from "../conflicts/matchNames";
import { readNames } from "../conflicts/nameParts";

export function createNamedIn({ name, aliases = [] }: Pick<Doc<"parties">, "name" | "aliases">) {
  // One or two characters would turn up inside other words, so “王” is dropped here and finds
  // nothing.
  const names = [name, ...aliases].map((each) => each.toLowerCase()).filter((each) => each.length > 2);
  const people = names.flatMap((each) => {
    const [
      {
        given: [first],
        family,
      } = { given: [], family: "" },
    ] = readNames(each)[0]?.persons ?? [];
    // A company, or a name without both parts, is found only as written in full.
    if (!first || !family || isCompanyName(each)) return [];
    const [from, to] = [first, family].map(escapeRegExp);
    // “al”, up to two words, then “lee”: line breaks count as space, and the lookahead keeps “Al
    // J. Leeds” out.
    return [new RegExp(String.raw`(?<!\p{L})${from}(?:\s+[\p{L}.]+){0,2}\s+${to}(?!\p{L})`, "iu")];
  });
  return (text = ""): boolean =>
    names.some((each) => text.toLowerCase().includes(each)) || people.some((each) => each.test(text));
}
