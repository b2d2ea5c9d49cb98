/** The way from field to field of a court block, by key and by pointer. */
import type { BlockEdit } from "./block-edit";
import { offsetAtPoint, placeCaret } from "./caret";

/** Pieces of a value that can't be edited where they stand, and who takes the caret for them. */
export const handoffs = new WeakMap<Element, (offset: number) => void>();

const blockOf = (element: Element) => element.closest("[data-tde-block]");

export const fieldsOf = (block: Element | null): HTMLElement[] => [
  ...(block?.querySelectorAll<HTMLElement>("[data-tde-field]") ?? []),
];

const baseOf = (field: HTMLElement) => Number(field.dataset.tdeBase ?? 0);
const lengthOf = (field: HTMLElement) => field.textContent?.length ?? 0;

export function stepTo(field: HTMLElement, edit: BlockEdit, direction: -1 | 1, end: "start" | "end"): void {
  const fields = fieldsOf(blockOf(field));
  const next = fields[fields.indexOf(field) + direction];
  if (next) enter(next, end === "start" ? 0 : lengthOf(next));
  else edit.exit(direction < 0 ? "before" : "after");
}

function enter(field: HTMLElement, offset: number): void {
  const handoff = handoffs.get(field);
  if (handoff) handoff(baseOf(field) + offset);
  else {
    field.focus();
    placeCaret(field, offset);
  }
}

/**
 * Puts the caret into the block's first text, from where Tab and the arrows lead on, or to the very start or end of all
 * its words.
 */
export function enterBlock(block: Element | null, end?: "start" | "end"): boolean {
  const fields = fieldsOf(
    block?.matches("[data-tde-block]") ? block : (block?.querySelector("[data-tde-block]") ?? null),
  );
  const field = fields.at(end === "end" ? -1 : 0);
  if (field) enter(field, end === "start" ? 0 : lengthOf(field));
  return field !== undefined;
}

/** A press anywhere in the block leads into the nearest field of its line. */
export function fieldClicks(block: HTMLElement): () => void {
  const press = (event: MouseEvent) => {
    const target = event.target as Element;
    if (event.button !== 0 || target.closest(".tde-court-tools")) return;
    const { clientX: x, clientY: y } = event;
    const pressed = target.closest<HTMLElement>("[data-tde-field]");
    if (pressed && !handoffs.has(pressed)) return;
    const field = pressed ?? nearest(block, x, y);
    if (!field) return;
    event.preventDefault();
    event.stopPropagation();
    const box = boxAt(field, x, y);
    const inside = box ? Math.min(Math.max(x, box.left + 1), box.right - 1) : x;
    const offset = offsetAtPoint(field, inside, box ? (box.top + box.bottom) / 2 : y);
    enter(field, offset ?? lengthOf(field));
  };
  block.addEventListener("mousedown", press);
  return () => block.removeEventListener("mousedown", press);
}

const distance = (box: DOMRect, x: number) => Math.max(box.left - x, x - box.right, 0);

function boxAt(field: HTMLElement, x: number, y: number): DOMRect | undefined {
  return [...field.getClientRects()]
    .filter((box) => box.top <= y && y <= box.bottom)
    .sort((one, other) => distance(one, x) - distance(other, x))[0];
}

function nearest(block: HTMLElement, x: number, y: number): HTMLElement | undefined {
  let best: { field: HTMLElement; far: number } | undefined;
  for (const field of fieldsOf(block)) {
    const box = boxAt(field, x, y);
    if (box && (!best || distance(box, x) < best.far)) best = { field, far: distance(box, x) };
  }
  return best?.field;
}
