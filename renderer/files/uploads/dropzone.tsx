/** Where files are dropped, pasted or chosen for a matter, with everything that is still arriving below. */
import { Upload } from "lucide-react";
import { type ReactNode, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { UPLOAD_LIMITS } from "../../../shared/upload-rules";
import { ContextMenu, LINK, menuPoint, RowMenuItem, useFileDrop, usePastedFiles } from "../../kit";
import { useSay } from "../../platform/firm";
import { commandKey } from "../../platform/shortcuts";
import type { HandOver } from ".";
import { UploadBatchStrip } from "./batch-strip";
import { UploadConfirmDialog } from "./confirm-dialog";
import type { CutOff } from "./cut-off";
import { CutOffNotice } from "./cut-off-notice";
import { SpokenUploads, UploadRows } from "./upload-rows";
import { useFileSources } from "./use-file-sources";
import { useUploadBatches } from "./use-uploads";

/** One card for all that arrives. While the only line in it is a calm one, it needs no frame. */
export const Arrivals = ({ children }: { children: ReactNode }) => (
  <div className="overflow-clip rounded-card border border-transparent empty:hidden has-[>:not([data-calm])]:border-line has-[>:not([data-calm])]:bg-surface [&>:first-child]:border-t-0">
    {children}
  </div>
);

/**
 * useFileSources feeds the area, the paste hook and the notice about files that never arrived, so
 * that these ways in share one intake and one hint. The strip and the rows get the matter's id
 * rather than a result, and the dialog opens from the store of batches.
 */
export function UploadDropzone(props: {
  matterId: Id<"projects">;
  /** For a new client's first files: smaller, and private until confirmed. */
  intake?: boolean;
  /** Files that are handed over as soon as the area is shown. */
  initial?: HandOver;
  /** Nothing is there yet, so that the area leads. */
  isFirst?: boolean;
  /** What never arrived of an earlier upload. */
  missing?: readonly CutOff[];
  /** What else is told about arriving files, in the same card. */
  children?: ReactNode;
}) {
  const { matterId, intake = false } = props;
  // take is split off for the paste hook. The area does not read the hint, which stands below it
  // as a status line of its own.
  const { take, ...sources } = useFileSources(matterId, props.initial);
  usePastedFiles(take);
  // Takes the first batch that waits for the user and passes over those still being prepared. With
  // A and B both waiting, the dialog for B opens only once A has left this phase; its key makes
  // React mount a new one then, so that no state of A's dialog is carried over to B.
  const reviewed = useUploadBatches(matterId).find((batch) => batch.phase === "awaiting_confirm");
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-3">
      <DropArea {...sources} look={intake ? "intake" : props.isFirst ? "first" : "strip"} />
      {sources.hint && (
        <p role="status" className="text-ui text-soft">
          {sources.hint}
        </p>
      )}
      <SpokenUploads matterId={matterId} />
      <Arrivals>
        <CutOffNotice
          matterId={matterId}
          missing={props.missing ?? []}
          onChoose={(kind) => void sources.choose(kind)}
        />
        <UploadBatchStrip matterId={matterId} />
        <UploadRows matterId={matterId} intake={intake} />
        {props.children}
      </Arrivals>
      {reviewed?.prep && (
        <UploadConfirmDialog
          key={reviewed.id}
          matterId={matterId}
          intake={intake}
          batch={{ id: reviewed.id, prep: reviewed.prep }}
        />
      )}
    </div>
  );
}

type DropAreaProps = Pick<ReturnType<typeof useFileSources>, "choose" | "drop" | "paste"> & {
  look: "strip" | "first" | "intake";
};

/**
 * Starts in lower case because it goes on from the button's words. The tooltip turns the leading
 * “or c” into “C”, which gives “Click to choose files”; with another beginning the pattern would
 * not match and the tooltip would keep the text as it stands.
 */
const ABOUT = "or click to choose files — any type; misnamed files are identified by content.";

/**
 * The whole card is one click target: the first button's after layer stretches over the nearest
 * positioned ancestor, which is the card because of its relative class. The folder button is
 * relative too, so that it lies above this layer; without that, a press on it would choose files
 * instead of a folder. The class “whole” is what the card looks for to show keyboard focus on its
 * border.
 */
function DropArea({ choose, drop, paste, look }: DropAreaProps) {
  const say = useSay();
  const { isOver, handlers } = useFileDrop(drop);
  // Holds where the menu opens; undefined means that it is closed.
  const [menu, setMenu] = useState<{ x: number; y: number }>();
  // Makes the handler of a menu entry. The menu is closed first, so that it does not stay open
  // while an asynchronous act is still going on.
  const pick = (act: () => void) => () => {
    setMenu(undefined);
    act();
  };
  const isFirst = look === "first";
  // Outside of the first look, the longer explanations appear only from a container width of 700
  // pixels. The container counts, not the window, so a narrow pane in a wide window stays short.
  const rest = isFirst ? "" : "hidden @min-[700px]:inline";
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: dropping is for the pointer; the buttons inside are for everybody
    <div
      {...handlers}
      onContextMenu={(press) => {
        press.preventDefault();
        setMenu(menuPoint(press));
      }}
      title={`${ABOUT.replace(/^or c/, "C")} ${UPLOAD_LIMITS}`}
      className={`relative rounded-card border border-dashed text-small text-soft transition-colors duration-(--fast) hover:border-action has-[.whole:focus-visible]:border-action ${
        isOver ? "border-action bg-action-soft" : "border-line-field"
      } ${
        isFirst
          ? "grid justify-items-center gap-1 px-6 py-9 text-center text-balance"
          : "grid grid-cols-[24px_minmax(0,1fr)] items-center gap-3 px-4 py-2.5"
      }`}
    >
      <span
        className={
          isFirst ? "mb-2 grid size-10 place-items-center rounded-control bg-sunken" : "grid place-items-center"
        }
      >
        <Upload aria-hidden="true" className="icon" />
      </span>
      <div className="grid gap-0.5">
        <p>
          <button
            type="button"
            onClick={() => void choose("files")}
            className={`whole font-semibold text-ink after:absolute after:inset-0 ${isFirst ? "text-head" : "text-ui"}`}
          >
            {look === "intake" ? say("More files for this client?") : "Drop files to upload"}
          </button>{" "}
          {isFirst && <br />}
          {look === "intake" ? (
            "Drop them here, or click to choose."
          ) : (
            <span className={rest}>
              {ABOUT} {UPLOAD_LIMITS}
            </span>
          )}
        </p>
        {look !== "intake" && (
          <p className={isFirst ? "mt-2" : ""}>
            Have a matter folder?{" "}
            <button type="button" onClick={() => void choose("folder")} className={`relative ${LINK}`}>
              Drop or choose a folder
            </button>{" "}
            <span className={rest}>
              — subfolders are read, and <Path>Work{"\u00a0"}Product/</Path> / <Path>Drafts/</Path> structure tags
              provenance automatically.
            </span>
          </p>
        )}
      </div>
      {menu && (
        <ContextMenu {...menu} onClose={() => setMenu(undefined)}>
          <ContextMenuItem label="Paste" shortcut={commandKey("V")} onClick={pick(() => void paste())} />
          <ContextMenuItem label="Choose files" onClick={pick(() => void choose("files"))} />
          <ContextMenuItem label="Choose folder" onClick={pick(() => void choose("folder"))} />
        </ContextMenu>
      )}
    </div>
  );
}

const Path = ({ children }: { children: ReactNode }) => (
  <code className="font-mono text-[0.6875rem] font-medium text-ink">{children}</code>
);

/**
 * The shortcut is only shown here and binds no key.
 */
const ContextMenuItem = (props: { label: string; shortcut?: string; onClick: () => void }) => (
  <RowMenuItem
    onClick={props.onClick}
    label={
      <>
        <span className="flex-1">{props.label}</span>
        {props.shortcut && <span className="text-small text-muted">{props.shortcut}</span>}
      </>
    }
  />
);
