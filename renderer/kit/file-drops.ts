/**
 * Where files land that somebody drops on the window. What takes files on a page gets those too that miss it; where
 * nothing does, the user is told. Left to the browser, it would open the file in place of the application.
 */
import { type DragEvent, useEffect, useState } from "react";
import { useLatest } from "./held-values";
import { notify } from "./passing-notices";
import { createValueStore } from "./value-store";

type Taker = { take: (data: DataTransfer) => void };

/** Of all that take files now, the latest to appear lies on top, such as a dialog's. */
const takers: Taker[] = [];
const pointedAt = createValueStore<Taker | undefined>(undefined);

/** Handlers for whatever takes dropped files, and whether some are held over the page that would go there. */
export function useFileDrop(onDrop: (data: DataTransfer) => void, isOff = false) {
  const latest = useLatest(onDrop);
  const [taker] = useState<Taker>(() => ({ take: (data) => latest.current(data) }));
  const isOver = pointedAt.use() === taker;
  useEffect(() => {
    if (isOff) return;
    takers.push(taker);
    return () => {
      takers.splice(takers.indexOf(taker), 1);
      if (pointedAt.get() === taker) pointedAt.set(undefined);
    };
  }, [taker, isOff]);
  const over = (event: DragEvent) => {
    if (isOff || !holdsFiles(event)) return;
    event.stopPropagation();
    accept(event, taker);
  };
  const handlers = {
    onDragEnter: over,
    onDragOver: over,
    onDragLeave: (event: DragEvent) => {
      // Going from one thing inside to the next is no leaving.
      const next = event.relatedTarget;
      if (!(next instanceof Node && event.currentTarget.contains(next))) pointedAt.set(undefined);
    },
    onDrop: (event: DragEvent) => {
      if (isOff || !holdsFiles(event)) return;
      event.preventDefault();
      event.stopPropagation();
      pointedAt.set(undefined);
      onDrop(event.dataTransfer);
    },
  };
  return { isOver, handlers };
}

/** To be called once for the window. */
export function catchFileDrops(): void {
  const over = (event: globalThis.DragEvent) => holdsFiles(event) && accept(event, takers.at(-1));
  window.addEventListener("dragenter", over);
  window.addEventListener("dragover", over);
  window.addEventListener("dragleave", ({ relatedTarget }) => {
    if (!relatedTarget) pointedAt.set(undefined);
  });
  window.addEventListener("drop", (event) => {
    pointedAt.set(undefined);
    if (!holdsFiles(event) || event.defaultPrevented) return;
    event.preventDefault();
    const taker = takers.at(-1);
    if (taker) taker.take(event.dataTransfer);
    else notify("This page takes no files. Open the matter they belong to, and drop them there.", { tone: "hint" });
  });
}

type HoldsData = { dataTransfer: DataTransfer | null };
const holdsFiles = <Drag extends HoldsData>(event: Drag): event is Drag & { dataTransfer: DataTransfer } =>
  event.dataTransfer?.types.includes("Files") ?? false;

function accept(event: { preventDefault(): void; dataTransfer: DataTransfer }, taker: Taker | undefined): void {
  event.preventDefault();
  event.dataTransfer.dropEffect = "copy";
  pointedAt.set(taker);
}
