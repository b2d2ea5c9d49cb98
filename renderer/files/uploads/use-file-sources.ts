/** The ways in which files reach a matter: chosen, dropped, pasted, or handed over by whoever shows the drop area. */
import { useEffect, useRef, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { captureDrop, errName, reportCaught, useLatest, usePassing } from "../../kit";
import { usePlatform } from "../../platform/platform";
import {
  DROP_GAVE_NOTHING,
  enqueueUploadNotices,
  type HandOver,
  type IntakeItem,
  type IntakeMeta,
  startBatch,
} from ".";
import { useIntakeDeps, useUploadCallers } from "./use-uploads";

const HINT_MS = 4000;
/** A folder of thousands of files takes seconds to look through, and nobody should drop it again meanwhile. */
const LONG_MS = 400;

/** `onTaken` hears of each set that has arrived. */
export function useFileSources(matterId: Id<"projects">, initial?: HandOver, onTaken = () => {}) {
  const { intake, readClipboardFiles } = usePlatform();
  const deps = useIntakeDeps(matterId);
  const callers = useUploadCallers();
  const [hint, setHint] = usePassing<string>(HINT_MS);
  const [isReading, setIsReading] = useState(false);
  // Chosen, dropped, pasted and initial files all pass through here, so a batch is started before
  // `onTaken` hears of it. The function is new on every render.
  const handOver = (items: readonly IntakeItem[], meta: IntakeMeta = {}) => {
    startBatch(matterId, items, meta, deps, callers);
    onTaken();
  };

  // Lets the effect below call the current `handOver` without naming it as a dependency, which
  // would run the effect after every render.
  const latestHandOver = useLatest(handOver);
  const takenInitial = useRef<HandOver>(undefined);
  useEffect(() => {
    // The set is remembered by identity: a repeated effect with the same object does nothing,
    // while a new object is taken even if it lists the same files.
    if (!initial || takenInitial.current === initial) return;
    takenInitial.current = initial;
    latestHandOver.current(initial.items, initial.meta);
  }, [initial, latestHandOver]);

  const choose = async (kind: "files" | "folder") => {
    // A chooser that fails leaves a hint and becomes null, and null ends the call without a batch.
    const picked = await intake.pick(kind, matterId).catch((error: unknown) => {
      reportCaught("upload-pick", errName(error), { matterId });
      setHint("The file chooser did not open. Drop the files here instead.");
      return null;
    });
    if (!picked) return;
    // These items carry a path, name and size but no content. `relativePath` is added for a folder
    // only; for single files the spread of `false` adds nothing.
    const items = picked.files.map(({ absPath, name, size, relativePath }) => ({
      file: { native: true as const, absPath, name, size, type: "" as const },
      ...(kind === "folder" && { relativePath }),
    }));
    handOver(items, { unreadable: picked.unreadable, capped: picked.capped });
  };

  const drop = async (data: DataTransfer) => {
    // Has to run before the first await, because the browser lets a drop's data be read only
    // during its event.
    const { first, itemCount, read } = captureDrop(data);
    const path = first && intake.pathForFile(first);
    // These calls run beside the reading and are not waited for. If one fails it is reported, and
    // the drop goes on.
    const besides = [intake.cancelPick(), ...(path ? [intake.rememberDir(path, matterId)] : [])];
    for (const beside of besides) beside.catch((error: unknown) => reportCaught("upload-drop", errName(error)));
    // A drop read in under LONG_MS never shows the reading hint. `finally` stops the timer and
    // clears the flag, also when reading fails.
    const telling = setTimeout(() => setIsReading(true), LONG_MS);
    const dropped = await read().finally(() => {
      clearTimeout(telling);
      setIsReading(false);
    });
    if (dropped) handOver(dropped.items, dropped.meta);
    else {
      // Nothing readable came out, so a notice row takes the place of the files, named by the
      // number of items where that is known.
      const filename = itemCount > 0 ? counted(itemCount, "dropped item") : "Dropped items";
      enqueueUploadNotices(matterId, [{ filename, error: DROP_GAVE_NOTHING }]);
      onTaken();
    }
  };

  const take = (files: readonly File[]) => handOver(files.map((file) => ({ file })));

  const paste = async () => {
    try {
      // The platform's clipboard comes first. Files or a note from it end the paste; nothing at
      // all, or an error, leads on to the browser's clipboard below.
      const { files, note } = await readClipboardFiles();
      if (note) setHint(note);
      if (files.length > 0) handOver(files.map(({ name, bytes }) => ({ file: new File([bytes as BlobPart], name) })));
      if (files.length > 0 || note) return;
    } catch (error) {
      reportCaught("upload-paste", errName(error), { path: "desktop" });
    }
    try {
      const images = await clipboardImages();
      if (images.length > 0) return void take(images);
    } catch (error) {
      reportCaught("upload-paste", errName(error), { path: "web" });
    }
    // Reached only when both clipboards gave nothing or failed.
    setHint("Nothing pasteable on the clipboard — copy a file first.");
  };

  return { choose, drop, take, paste, hint: isReading ? "Looking through what you dropped…" : hint };
}

/**
 * Takes one image from each clipboard item, in the first image type it offers, and passes over
 * items without one. Numbers count images, not items: a text followed by a PNG gives
 * `pasted-image-1.png`.
 */
async function clipboardImages(): Promise<File[]> {
  const images: File[] = [];
  for (const item of await navigator.clipboard.read()) {
    const type = item.types.find((each) => each.startsWith("image/"));
    if (!type) continue;
    const name = `pasted-image-${images.length + 1}.${type.slice("image/".length) || "png"}`;
    images.push(new File([await item.getType(type)], name, { type }));
  }
  return images;
}
