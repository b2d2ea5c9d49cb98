/** Changes to the XML of a paper, spliced in so that every other byte stays as it was. */
import { childOf, readAttributes, type XmlElement } from "./xml";

export type Edit = { start: number; end: number; text: string };

/** They must not overlap. What is inserted at one place keeps the order in which it is given. */
export function applyEdits(xml: string, edits: readonly Edit[]): string {
  const pieces: string[] = [];
  let place = 0;
  // An insertion belongs before the element that starts there, also when that is replaced.
  const inOrder = [...edits].sort((a, b) => a.start - b.start || a.end - b.end);
  for (const { start, end, text } of inOrder) {
    pieces.push(xml.slice(place, start), text);
    place = end;
  }
  pieces.push(xml.slice(place));
  return pieces.join("");
}

export function insert(at: number, text: string): Edit {
  return { start: at, end: at, text };
}

export function replace({ start, end }: XmlElement, text: string): Edit {
  return { start, end, text };
}

/** An element written as a single tag has to be opened before anything can stand in it. */
export function isSingleTag({ contentStart, end }: XmlElement): boolean {
  return contentStart === end;
}

/** Where a new child belongs that the schema puts before these. */
export function placeBefore(parent: XmlElement, names: readonly string[]): number {
  return parent.children.find(({ name }) => names.includes(name))?.start ?? parent.contentEnd;
}

/** Puts a new child in the place of the one it has of that name, or before those that have to follow it. */
export function setChild(parent: XmlElement, name: string, text: string, followers: readonly string[]): Edit {
  const old = childOf(parent, name);
  return old ? replace(old, text) : insert(placeBefore(parent, followers), text);
}

/** A tag with one attribute set: in its place when it was there, else as the last one. */
export function setAttr(tag: string, name: string, value: string | number): string {
  const old = readAttributes(tag).find((attribute) => attribute.name === name);
  const text = `${name}="${value}"`;
  if (old) return tag.slice(0, old.start) + text + tag.slice(old.end);
  const end = tag.length - (tag.endsWith("/>") ? 2 : 1);
  return `${tag.slice(0, end).trimEnd()} ${text}${tag.slice(end)}`;
}

export function removeAttr(tag: string, name: string): string {
  const old = readAttributes(tag).find((attribute) => attribute.name === name);
  return old ? tag.slice(0, old.start).trimEnd() + tag.slice(old.end) : tag;
}
