/*
 * Takes files by two roads that end in one callback. A drop runs through `useFileDrop` and
 * `captureDrop`, which also looks into folders; a press opens a hidden file input, whose change
 * event goes to `choose`. Both hand `onFiles` the same `DroppedFiles` shape, so the caller can
 * treat them alike.
 */
import { Upload } from "lucide-react";
import { type ReactNode, useRef } from "react";
import { LINK } from "./buttons";
import { captureDrop, type DroppedFiles, NOTHING_DROPPED } from "./dropped-files";
import { useFileDrop } from "./file-drops";
import { notify } from "./layers/passing-notices";

/** A place to drop files on, or to press and choose them. */
export function DropArea(props: {
  /** What a press does: "Drop papers here". */
  label: string;
  about?: ReactNode;
  /**
   * After a drop `items` can be empty, for example when its only folder could not be read;
   * `meta.unreadable` then names that folder.
   */
  onFiles: (files: DroppedFiles) => void;
  /** As for a file field: ".docx,.pdf". What is dropped is the caller's to check. */
  accept?: string;
  /**
   * The chooser then offers one file, and of a drop only the first item is passed on.
   */
  single?: boolean;
  /**
   * Adds the button and the input for choosing a folder; a dropped folder is read without it too.
   */
  folders?: boolean;
  disabled?: boolean;
  /** Leads an empty page, or lies above a list. */
  look?: "large" | "strip";
}) {
  const { onFiles, single = false, disabled = false, look = "large" } = props;
  const chooser = useRef<HTMLInputElement>(null);
  // Also tells `choose` which input fired, and so whether `meta.folder` is true.
  const folderChooser = useRef<HTMLInputElement>(null);
  const { isOver, handlers } = useFileDrop(async (data) => {
    // `captureDrop` has to run before the first await, while the event's data can still be read;
    // only `read` may take its time.
    const dropped = await captureDrop(data).read();
    if (dropped) onFiles(single ? { items: dropped.items.slice(0, 1), meta: dropped.meta } : dropped);
    else notify(NOTHING_DROPPED, { tone: "bad" });
  }, disabled);
  const choose = (input: HTMLInputElement) => {
    // Copied into an array first, because clearing the value below empties the input's own list.
    // For a plain choice `webkitRelativePath` is "", so the spread adds no `relativePath`.
    const items = Array.from(input.files ?? [], (file) => ({
      file,
      ...(file.webkitRelativePath && { relativePath: file.webkitRelativePath }),
    }));
    input.value = ""; // So that the same file can be chosen again.
    if (items.length > 0) onFiles({ items, meta: { folder: input === folderChooser.current } });
  };
  const isLarge = look === "large";
  return (
    <div
      {...handlers}
      className={`relative rounded-card border border-dashed text-small text-soft transition-colors duration-(--fast) ${
        isOver ? "border-action bg-action-soft" : "border-line-field"
      } ${disabled ? "opacity-60" : "hover:border-action has-[.whole:focus-visible]:border-action"} ${
        isLarge
          ? "grid justify-items-center gap-1 px-6 py-9 text-center text-balance"
          : "grid grid-cols-[24px_minmax(0,1fr)] items-center gap-3 px-3.5 py-2.5"
      }`}
    >
      <span className={`grid place-items-center ${isLarge ? "mb-2 size-10 rounded-control bg-sunken" : ""}`}>
        <Upload aria-hidden="true" className="icon" />
      </span>
      <div className="grid gap-0.5">
        <button
          type="button"
          disabled={disabled}
          onClick={() => chooser.current?.click()}
          className={`whole text-left font-semibold text-ink after:absolute after:inset-0 ${isLarge ? "justify-self-center text-head" : "text-ui"}`}
        >
          {props.label}
        </button>
        {props.about && <p>{props.about}</p>}
        {props.folders && (
          <p>
            <button
              type="button"
              disabled={disabled}
              onClick={() => folderChooser.current?.click()}
              className={`relative z-1 ${LINK}`}
            >
              Choose a folder
            </button>
          </p>
        )}
      </div>
      <input
        ref={chooser}
        type="file"
        hidden
        accept={props.accept}
        multiple={!single}
        onChange={(event) => choose(event.target)}
      />
      {props.folders && (
        <input
          ref={folderChooser}
          type="file"
          hidden
          {...{ webkitdirectory: "" }}
          onChange={(event) => choose(event.target)}
        />
      )}
    </div>
  );
}
