/** A document as it is stored: a long paper has thousands of blocks, and most of them say of themselves what others do. */
import type { Mark, Node } from "@tiptap/pm/model";
import { isSameValue } from "./merge";
import type { EditorNode } from "./to-sections";

/** What blocks and words say of themselves, each thing once. In the blocks stand the places in that list. */
export type StoredDocument = { said: unknown[]; content: StoredNode[] };
type StoredNode = { type: string; text?: string; attrs?: number; marks?: number; content?: StoredNode[] };

export function storedForm({ content = [] }: EditorNode): StoredDocument {
  const said: unknown[] = [];
  const places = new Map<string, number>();
  const placeOf = (value: unknown): number => {
    const key = JSON.stringify(value);
    const place = places.get(key) ?? said.push(value) - 1;
    places.set(key, place);
    return place;
  };
  const store = ({ attrs, marks, content: inner, ...rest }: EditorNode): StoredNode => ({
    ...rest,
    ...(attrs && { attrs: placeOf(attrs) }),
    ...(marks && { marks: placeOf(marks) }),
    ...(inner && { content: inner.map(store) }),
  });
  return { content: content.map(store), said };
}

/** Also of one that was stored as it is. */
export function fromStored(stored: StoredDocument | EditorNode): EditorNode {
  if (!("said" in stored)) return stored;
  const { said } = stored;
  const read = ({ attrs, marks, content, ...rest }: StoredNode): EditorNode => ({
    ...rest,
    ...(attrs !== undefined && { attrs: said[attrs] as NonNullable<EditorNode["attrs"]> }),
    ...(marks !== undefined && { marks: said[marks] as NonNullable<EditorNode["marks"]> }),
    ...(content && { content: content.map(read) }),
  });
  return { type: "doc", content: stored.content.map(read) };
}

/** Without the attributes that say nothing. */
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
