/** A document as it is stored, without the attributes that say nothing: a long paper has thousands of blocks. */
import type { Mark, Node } from "@tiptap/pm/model";
import { isSameValue } from "./merge";
import type { EditorNode } from "./to-sections";

export function compactJson(node: Node): EditorNode {
  return {
    type: node.type.name,
    ...toldBy(node),
    ...(node.text !== undefined && { text: node.text }),
    ...(node.childCount > 0 && { content: node.children.map(compactJson) }),
    ...(node.marks.length > 0 && { marks: node.marks.map((mark) => ({ type: mark.type.name, ...toldBy(mark) })) }),
  };
}

function toldBy({ type, attrs }: Node | Mark): { attrs?: Record<string, unknown> } {
  const told = Object.entries(attrs).filter(([name, value]) => !isSameValue(value, type.spec.attrs?.[name]?.default));
  return told.length > 0 ? { attrs: Object.fromEntries(told) } : {};
}
