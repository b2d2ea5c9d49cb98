/** Subdivisions of a rule that a text cites in full once, and then as "Rule 12(b)(1)" alone. */
import type { ParsedCitation } from "../../citations/citation";

const ALTERNATIVE = "(?:and|or),? (?:alternatively|in the alternative),? ";
/** Behind a word with a capital the rule is of another set: "Local Rule 7.1(a)", "Superior Court Rule 12(b)". */
const SHORT_FORM = new RegExp(
  `(?<!\\b(?:(?!(?:Under|See|And|But|Both|With|In|The|Per|Unlike|While|Because)\\b)[A-Z][\\w.'’]*|former|old|prior|proposed) )(?:\\bRule |${ALTERNATIVE}(?:Rule )?)(\\d+(?:\\.\\d+)?)((?:\\([A-Za-z\\d]{1,4}\\))+)(?!\\(| (?:of|,) )`,
  "g",
);

/** Each subdivision goes to the one rule of that number; where two sets have it cited, nobody can tell. */
export function withShortRules(text: string, citations: readonly ParsedCitation[]): ParsedCitation[] {
  const rules = citations.flatMap((rule) =>
    rule.kind === "court_rule" ? [{ rule, number: /\d+(?:\.\d+)?/.exec(rule.raw)?.[0] }] : [],
  );
  const further = new Map<ParsedCitation, Set<string>>();
  if (rules.length > 0) {
    for (const [, number = "", subdivision = ""] of text.replace(/\s/g, " ").matchAll(SHORT_FORM)) {
      const [cited, ...others] = rules.filter((each) => each.number === number);
      if (!cited || others.length > 0) continue;
      const { rule } = cited;
      further.set(rule, (further.get(rule) ?? new Set(rule.pinpoints)).add(subdivision));
    }
  }
  return citations.map((citation) => {
    const pinpoints = further.get(citation);
    return pinpoints ? { ...citation, pinpoints: [...pinpoints] } : citation;
  });
}
