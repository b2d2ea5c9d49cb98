/**
 * Takes off the elements around the words of a Word file that the library doesn't look into. It loses what is moved,
 * computed by a field, or filled into a form: whole cells of a table would be empty.
 */
import { isOn } from "../../../shared/word/paragraphs";
import { childOf, parseXml, type XmlElement } from "../../../shared/xml";
import { applyEdits, type Edit } from "../../../shared/xml-edits";

/** Only their content stays. */
const OPENED = new Set("w:sdt w:sdtContent w:customXml w:smartTag w:fldSimple w:bdo w:dir".split(" "));
/** They say nothing; a run that holds a part of a field would not be shown. */
const REMOVED = new Set("w:sdtPr w:sdtEndPr w:customXmlPr w:smartTagPr w:fldChar w:instrText".split(" "));
const RENAMED: Record<string, string> = { "w:moveFrom": "w:del", "w:moveTo": "w:ins" };
/** Without any of them a long file needn't be taken apart. */
const WRAPPED = /<(?:w:(?:sdt|customXml|smartTag|fldSimple|bdo|dir|fldChar|move|hyperlink)|mc:AlternateContent)/;

export function openWrappers(xml: string): string {
  const root = WRAPPED.test(xml) ? parseXml(xml) : undefined;
  if (!root) return xml;
  const edits: Edit[] = [];
  const retag = ({ start, contentStart, contentEnd, end }: XmlElement, name?: string) => {
    if (contentStart === end) return void edits.push({ start, end, text: "" });
    edits.push({ start, end: contentStart, text: name ? `<${name}>` : "" });
    edits.push({ start: contentEnd, end, text: name ? `</${name}>` : "" });
  };
  const visit = (element: XmlElement, parent: string, isInLink: boolean): void => {
    const { name, children } = element;
    const renamed = RENAMED[name] ?? name;
    // Inside a run the library chooses by itself.
    const isChoice = (name === "mc:AlternateContent" || name === "mc:Choice") && parent !== "w:r";
    const isStruckInLink = isInLink && renamed === "w:del";
    if (REMOVED.has(name) || isStruckInLink || (name === "mc:Fallback" && parent !== "w:r")) {
      edits.push({ start: element.start, end: element.end, text: name === "w:fldChar" ? tickOf(xml, element) : "" });
      return;
    }
    if (OPENED.has(name) || isChoice || (isInLink && renamed === "w:ins")) retag(element);
    else if (renamed !== name) retag(element, renamed);
    const isLink = isInLink || name === "w:hyperlink";
    for (const child of children) visit(child, name === "mc:AlternateContent" ? parent : name, isLink);
  };
  for (const child of root.children) visit(child, "", false);
  return applyEdits(xml, edits);
}

/** The box of a form that is ticked or not: it has no words, and would leave nothing behind. */
function tickOf(xml: string, field: XmlElement): string {
  const box = childOf(childOf(field, "w:ffData"), "w:checkBox");
  const state = childOf(box, "w:checked") ?? childOf(box, "w:default");
  return box ? `<w:t>${isOn(xml, state) ? "☒" : "☐"}</w:t>` : "";
}
