/** Where the files of a new client are dropped. The draft is made first: files are picked and uploaded only for it. */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { DROP_GAVE_NOTHING, enqueueUploadNotices, type HandOver } from "../../files/uploads";
import { captureDrop, describeMutationError, SecondaryButton, SteadyLabel, useFileDrop } from "../../kit";
import { usePlatform } from "../../platform/platform";

/** The draft matter that holds a new client's files, and the first of them. */
export type IntakeStart = { matterId: Id<"projects">; initial?: HandOver };

/**
 * Both ways in, a drop and the file picker, hand `start` a function that gathers files once the
 * draft's id is known. The parent hears of the outcome through `onStarted`, or through `onError`,
 * which also gets undefined to clear an earlier message.
 */
export function DropStart(props: {
  organizationId: Id<"organizations">;
  onStarted: (start: IntakeStart) => void;
  onError: (message: string | undefined) => void;
}) {
  const { organizationId, onStarted, onError } = props;
  const { intake } = usePlatform();
  const createDraft = useMutation(backend.intake.drafts.create);
  const cancelDraft = useMutation(backend.intake.drafts.cancel);
  const [isBusy, setIsBusy] = useState(false);

  /** Without files there is nothing to read, and the form stays as it was. */
  const start = async (gather: (matterId: Id<"projects">) => Promise<HandOver | "none" | undefined>) => {
    // A start under way turns a further one away, since each run makes a draft of its own.
    if (isBusy) return;
    setIsBusy(true);
    onError(undefined);
    try {
      const { matterId } = await createDraft({ organizationId });
      const initial = await gather(matterId);
      // Only `choose` returns "none", when nothing was picked, and the empty draft is then
      // cancelled. A drop that gave nothing returns undefined instead, so it still starts the
      // intake, with no first files.
      if (initial === "none") await cancelDraft({ matterId });
      else onStarted({ matterId, initial });
    } catch (failure) {
      onError(describeMutationError("intake-start", failure, {}, "Tolvo couldn't start the intake. Try again."));
    }
    // The catch doesn't rethrow, so this line is reached after a failure too and the button comes
    // back for another try.
    setIsBusy(false);
  };

  const drop = (data: DataTransfer) => {
    // The drop has to be captured before anything is awaited, because the browser empties a
    // DataTransfer once its event is over. Only `read` may wait for the draft.
    const { itemCount, read } = captureDrop(data);
    void start(async (matterId) => {
      const dropped = await read();
      // The form and its error line are gone by then; the files' own list tells it.
      if (!dropped) {
        // With one item the text is "1 dropped item", with three it is "3 dropped items".
        const filename = itemCount === 1 ? "1 dropped item" : `${itemCount} dropped items`;
        enqueueUploadNotices(matterId, [{ filename, error: DROP_GAVE_NOTHING }]);
      }
      return dropped;
    });
  };

  const choose = () =>
    start(async (matterId) => {
      // The picker takes the matter's id, which is why the draft has to exist before the window
      // for choosing opens.
      const picked = await intake.pick("files", matterId);
      if (!picked) return "none";
      const items = picked.files.map(({ absPath, name, size }) => ({
        file: { native: true as const, absPath, name, size, type: "" as const },
      }));
      return { items, meta: { unreadable: picked.unreadable, capped: picked.capped } };
    });

  // `isBusy` goes to the drop zone as well as to the button, so both ways in follow the same
  // state.
  const { isOver, handlers } = useFileDrop(drop, isBusy);
  return (
    <div
      {...handlers}
      className={`grid justify-items-center gap-1 rounded-card border border-dashed border-action px-6 py-5 text-center text-balance transition-colors duration-(--fast) ${
        isOver ? "bg-surface" : "bg-action-soft"
      }`}
    >
      <p className="font-semibold">Drop the client’s files here</p>
      <p className="max-w-88 text-ui text-soft">
        Tolvo reads them, names the client and the other side, and opens the matter. You confirm before anything is
        saved.
      </p>
      <SecondaryButton size="sm" className="my-2" disabled={isBusy} onClick={() => void choose()}>
        <SteadyLabel show={isBusy ? "Starting…" : "Choose files"} labels={["Choose files", "Starting…"]} />
      </SecondaryButton>
      <p className="text-small text-soft">PDF · Word · email · scans · photos — counted as usage</p>
    </div>
  );
}
