/**
 * How new paragraphs are set: like those of the file that look the same in the editor. What the file knows of a paragraph
 * and the editor doesn't, such as its tab stops, comes with it.
 */
import type { Node } from "@tiptap/pm/model";
import { childOf, contentOf, escapeXml } from "../../xml";
import type { EditorNode } from "../to-sections";
import type { WordLine } from "../word-blocks";
import type { PartText, WordFile } from "../word-file";
import type { ParagraphLook } from "../word-look";
import type { Surroundings } from "./flat";
import { createLists } from "./lists";
import type { OldText } from "./old-blocks";
import { setProperties, setProperty } from "./properties";
import { restyle, shading } from "./run-look";
import { keyOf, LINE_SIGNS, type Marks, markedText, writeWords } from "./words";

export type Shell = {
  /** The start tag, and what stands in `w:pPr`. */
  tag: string;
  properties: string;
  /** The paragraph whose words show how new ones are set. */
  model: OldText | undefined;
};

export type Models = ReturnType<typeof createModels>;

type Look = Partial<ParagraphLook> & { around?: Surroundings };

const lookOf = (node: Node): Look => (node.attrs.look as Look | null) ?? {};
const levelOf = (node: Node): number => (node.type.name === "heading" ? Number(node.attrs.level) : 0);
/** Without one, or with that of another form, a paragraph is set as others of its form are. */
const hasOwnLook = (node: Node) => lookOf(node).of === levelOf(node);

/**
 * What tells one kind of paragraph from another. Nobody sets the rest by itself in the editor, and the room around a
 * paragraph may change with its neighbours.
 */
function kindOf(node: Node): string {
  const known = kinds.get(node);
  if (known !== undefined) return known;
  const { style, left, right, first, shade, number } = lookOf(node);
  const list = number && [number.list, number.levels.length];
  const kind = JSON.stringify([levelOf(node), style, left, right, first, shade, list]);
  kinds.set(node, kind);
  return kind;
}

const kinds = new WeakMap<Node, string>();

/** `old`: every paragraph of the file, also in its tables. */
export function createModels(partText: PartText, file: WordFile, old: readonly OldText[]) {
  const { xml, styles } = file;
  const byKind = new Map<string, OldText>();
  const byLevel = new Map<number, OldText>();
  for (const line of old) {
    const [kind, level] = [kindOf(line.node), levelOf(line.node)];
    if (!byKind.has(kind)) byKind.set(kind, line);
    if (!byLevel.has(level) && (level > 0 || isUsual(line.node))) byLevel.set(level, line);
  }
  const lists = createLists(partText, old, styles);
  /** Headings of a level that the file has had none of. */
  const newStyles = new Map<number, string>();

  const propertiesOf = ({ block }: OldText): string => {
    const properties = childOf(block.paragraph.element, "w:pPr");
    return properties ? contentOf(xml, properties) : "";
  };

  function baseFor(node: Node, own: OldText | undefined, near: readonly OldText[]): OldText | undefined {
    if (own && levelOf(own.node) === levelOf(node) && (!hasOwnLook(node) || kindOf(own.node) === kindOf(node)))
      return own;
    if (hasOwnLook(node)) {
      const same = near.find((each) => kindOf(each.node) === kindOf(node)) ?? byKind.get(kindOf(node));
      if (same) return same;
    }
    if (levelOf(node) > 0) return byLevel.get(levelOf(node));
    return near.find((each) => isUsual(each.node)) ?? byLevel.get(0) ?? near.find((each) => levelOf(each.node) === 0);
  }

  const byLine = new Map(old.map((line) => [line.block, line]));
  const models = {
    textsOf: (lines: readonly WordLine[]): OldText[] => lines.flatMap((line) => byLine.get(line) ?? []),

    /** A paragraph of a new cell, set like those of the cell beside it. */
    newText(node: Node, beside: readonly OldText[]): string {
      const [like] = beside;
      const look = hasOwnLook(node) || !like ? node.attrs.look : like.node.attrs.look;
      const shell = models.shellFor(node.type.create({ ...node.attrs, look }, node.content), undefined, beside);
      // In a new table no text stands apart, however the paragraphs around it are set.
      if (!like) {
        const indent = shell.properties.includes("<w:numPr>") ? {} : NO_INDENT;
        shell.properties = setProperties("w:pPr", shell.properties, { ...CLOSE, ...indent });
      }
      const text = markedText(node.toJSON() as EditorNode);
      const { contents } = writeWords(xml, [], [text], (marks) => models.lookFor(marks, shell.model));
      return models.paragraph(shell, contents[0] ?? "");
    },

    /** `own`: the paragraph in whose place it stands; `near`: the others, the nearest first. */
    shellFor(node: Node, own: OldText | undefined, near: readonly OldText[]): Shell {
      const look = lookOf(node);
      const { listed, quoted } = look.around ?? {};
      // The editor has it in a quotation, and the file says the same by the paragraph's own indents.
      const isSaid = own && quoted && !listed && isInset(own.node);
      const model = isSaid ? own : baseFor(node, own, near);
      let properties = model ? propertiesOf(model) : "";
      if (model !== own) properties = setProperties("w:pPr", properties, { "w:sectPr": "", "w:pPrChange": "" });
      const level = levelOf(node);
      if (!model && level > 0) {
        const style = styles.idOfHeading(level) ?? `Heading${level}`;
        if (!styles.idOfHeading(level)) newStyles.set(level, headingStyle(style, level));
        properties = setProperty("w:pPr", properties, "w:pStyle", `<w:pStyle w:val="${escapeXml(style)}"/>`);
      }
      if (hasOwnLook(node) && model && !isSaid && kindOf(model.node) !== kindOf(node)) {
        const number = look.number ? lists.numberFor(look.number) : "";
        properties = setProperties("w:pPr", properties, { ...lookProperties(look), "w:numPr": number });
      }
      const align = node.attrs.textAlign ?? null;
      if (align !== (model?.node.attrs.textAlign ?? null)) {
        properties = setProperty("w:pPr", properties, "w:jc", `<w:jc w:val="${align ?? "left"}"/>`);
      }
      if (Boolean(look.newPage) !== Boolean(model && lookOf(model.node).newPage)) {
        const before = look.newPage ? "<w:pageBreakBefore/>" : "";
        properties = setProperty("w:pPr", properties, "w:pageBreakBefore", before);
      }
      if (quoted && !isSaid) {
        properties = setProperty("w:pPr", properties, "w:ind", '<w:ind w:left="720" w:right="720"/>');
      }
      if (listed) properties = lists.enter(properties, listed);
      const element = own?.block.paragraph.element;
      const tag = element ? xml.slice(element.start, element.contentStart).replace(/\/?>$/, ">") : "<w:p>";
      return { tag, properties, model };
    },

    paragraph({ tag, properties }: Shell, words: string, section = ""): string {
      const own = setProperty("w:pPr", properties, "w:sectPr", section);
      return `${tag}${own && `<w:pPr>${own}</w:pPr>`}${words}</w:p>`;
    },

    /** The properties of a run for new words in a paragraph of which no letter stayed. */
    lookFor(marks: Marks, model: OldText | undefined): string {
      if (!model) return restyle("", [], marks);
      const { text, marks: known } = markedText(model.node.toJSON() as EditorNode);
      const letters = known.flatMap((each, at) => (LINE_SIGNS.has(text.charAt(at)) ? [] : [{ each, at }]));
      const like = letters.find(({ each }) => keyOf(each) === keyOf(marks)) ?? letters[0];
      if (like) {
        const run = childOf(runAt(model, like.at), "w:rPr");
        return restyle(run ? contentOf(xml, run) : "", like.each, marks);
      }
      // An empty line has the face and size of its end, and whatever was once written there in bold.
      const end = childOf(childOf(model.block.paragraph.element, "w:pPr"), "w:rPr");
      return restyle(end ? setProperties("w:rPr", contentOf(xml, end), NO_EMPHASIS) : "", [], marks);
    },

    changedParts(): Map<string, string> {
      const changed = lists.changedParts();
      const known = partText(STYLES);
      const added = [...newStyles.values()].join("");
      if (known && added)
        changed.set(
          STYLES,
          known.replace("</w:styles>", () => `${added}</w:styles>`),
        );
      return changed;
    },
  };
  return models;
}

const CLOSE = { "w:spacing": '<w:spacing w:before="0" w:after="0" w:line="240" w:lineRule="auto"/>' };
const NO_INDENT = { "w:ind": '<w:ind w:left="0" w:right="0" w:firstLine="0"/>' };

const STYLES = "word/styles.xml";

const headingStyle = (id: string, level: number): string =>
  `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="heading ${level}"/><w:pPr><w:keepNext/><w:spacing w:before="240" w:after="60"/><w:outlineLvl w:val="${level - 1}"/></w:pPr><w:rPr><w:b/></w:rPr></w:style>`;

const NO_EMPHASIS = Object.fromEntries(
  "b bCs i iCs u strike dstrike caps smallCaps highlight shd color".split(" ").map((name) => [`w:${name}`, ""]),
);

function runAt({ block }: OldText, place: number) {
  let start = 0;
  for (const { text, inside } of block.paragraph.pieces) {
    start += text.length;
    if (place < start) return inside.at(-1);
  }
  return undefined;
}

const isInset = (node: Node) => Boolean(lookOf(node).left && lookOf(node).right);

/** Ordinary text, as it stands between headings, lists and lines that are set apart. */
const isUsual = (node: Node) =>
  levelOf(node) === 0 && !lookOf(node).number && !node.attrs.textAlign && node.textContent.length > USUAL_CHARS;
const USUAL_CHARS = 60;

/** For what was pasted from another paper. */
function lookProperties(look: Look) {
  const { left = 0, right = 0, first = 0, before = 0, after = 0, lines, lineHeight, justify, shade } = look;
  const twips = (points: number) => Math.round(points * 20);
  const indent = first < 0 ? `w:hanging="${twips(-first)}"` : `w:firstLine="${twips(first)}"`;
  const line = lineHeight
    ? ` w:line="${twips(lineHeight)}" w:lineRule="exact"`
    : lines
      ? ` w:line="${Math.round(lines * 240)}" w:lineRule="auto"`
      : "";
  return {
    "w:shd": shade ? shading(shade) : "",
    "w:spacing": `<w:spacing w:before="${twips(before)}" w:after="${twips(after)}"${line}/>`,
    "w:ind": `<w:ind w:left="${twips(left)}" w:right="${twips(right)}" ${indent}/>`,
    ...(justify && { "w:jc": '<w:jc w:val="both"/>' }),
  };
}
