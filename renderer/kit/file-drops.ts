/**
 * Where files land that somebody drops on the window. What takes files on a page gets those too that miss it; where
 * nothing does, the user is told. Left to the browser, it would open the file in place of the application.
 */
import { type DragEvent, useEffect, useState } from "react";
import { takePastedFiles } from "./dropped-files";
import { useLatest } from "./held-values";
import { overlayStack } from "./layers/overlay-stack";
import { notify } from "./layers/passing-notices";
import { createValueStore } from "./value-store";

type Taker = { take: (data: DataTransfer) => void; isForPage: boolean; dialogs: number };

/** Of all that take files now, the latest to appear lies on top, such as a dialog's. */
const takers: Taker[] = [];
const countDialogs = () => overlayStack.surfaces().filter(({ covers }) => covers).length;
/** Whoever drops files on a dialog means no page that lies under it, such as the client's under their new matter. */
const isCovered = ({ dialogs }: Taker) => countDialogs() > dialogs;
const pointedAt = createValueStore<Taker | undefined>(undefined);

/**
 * Handlers for whatever takes dropped files, and whether some are held over the page that would go there. `onMissed` is
 * for a place that takes nothing which was dropped beside it, and says so.
 */
export function useFileDrop(onDrop: (data: DataTransfer) => void, isOff = false, onMissed?: () => void) {
  const latest = useLatest(onMissed ?? onDrop);
  const [taker] = useState<Taker>(() => ({ take: (data) => latest.current(data), isForPage: !onMissed, dialogs: 0 }));
  const isOver = pointedAt.use() === taker;
  useEffect(() => {
    if (isOff) return;
    taker.dialogs = countDialogs();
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

/** Files that are pasted anywhere in the window; with `isPageOnly` none that are meant for a dialog above the page. */
export function usePastedFiles(onFiles: (files: File[]) => void, isPageOnly = false): void {
  const latest = useLatest(onFiles);
  useEffect(() => {
    const onPaste = (event: ClipboardEvent) => {
      const files = isPageOnly && countDialogs() > 0 ? [] : takePastedFiles(event);
      if (files.length > 0) latest.current(files);
    };
    window.addEventListener("paste", onPaste);
    return () => window.removeEventListener("paste", onPaste);
  }, [latest, isPageOnly]);
}

const OPEN_MATTER = "This page takes no files. Open the matter they belong to, and drop them there.";
const CLOSE_FIRST = "No files can be dropped on this. Close it first, and drop them again.";

/** To be called once for the window. */
export function catchFileDrops(): void {
  const over = (event: globalThis.DragEvent) => {
    const taker = takers.at(-1);
    if (holdsFiles(event)) accept(event, taker?.isForPage && !isCovered(taker) ? taker : undefined);
  };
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
    if (taker && !isCovered(taker)) taker.take(event.dataTransfer);
    else notify(countDialogs() > 0 ? CLOSE_FIRST : OPEN_MATTER, { tone: "hint" });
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
