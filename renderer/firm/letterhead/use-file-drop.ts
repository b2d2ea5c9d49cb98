import { type DragEvent, useState } from "react";

const carriesFiles = (event: DragEvent) => event.dataTransfer.types.includes("Files");

/** Takes the first of the files dropped on an area, and tells while some hang over it. */
export function useFileDrop(isOn: boolean, onDrop: (file: File) => void) {
  // Entering an inner part is told before leaving the outer one.
  const [depth, setDepth] = useState(0);
  const counts = (event: DragEvent) => isOn && carriesFiles(event);
  return {
    isOver: isOn && depth > 0,
    dropProps: {
      onDragEnter: (event: DragEvent) => {
        if (counts(event)) setDepth((now) => now + 1);
      },
      onDragOver: (event: DragEvent) => {
        if (!counts(event)) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = "copy";
      },
      onDragLeave: (event: DragEvent) => {
        if (counts(event)) setDepth((now) => Math.max(0, now - 1));
      },
      onDrop: (event: DragEvent) => {
        if (!counts(event)) return;
        event.preventDefault();
        setDepth(0);
        const [file] = event.dataTransfer.files;
        if (file) onDrop(file);
      },
    },
  };
}
