/** Notices over the message box: a colleague's answer runs, a note waits to be read, documents are being read. */
import type { ReactNode } from "react";
import { SecondaryButton, Spinner } from "../../kit";
import { noteBanner } from "./note-banner";
import type { useImportBanner } from "./use-import-banner";
import { isAnswered, type LiveChat } from "./use-live-chat";
import type { SendJob } from "./use-send-message";

/**
 * Shows at most one of the two notices about messages, with the import notice beneath it on its
 * own terms, so two banners can stand together.
 */
export function ComposeBanners(props: {
  chat: LiveChat;
  job: Pick<SendJob, "waitingHere" | "noteHere">;
  imports: ReturnType<typeof useImportBanner>;
}) {
  const { chat, job } = props;
  const { banner, proceed } = props.imports;
  // Goes before the note banner: while this is true, a pending note isn't mentioned.
  const isHeld = job.waitingHere !== undefined && !chat.isMine;
  // As long as the tail is undefined nobody can tell whether the note was answered, so nothing is
  // claimed. The banner also needs a streaming message, because noteBanner takes its wording from
  // that message's last step.
  const isNotePending = job.noteHere !== undefined && chat.tail !== undefined && !isAnswered(chat.tail, job.noteHere);
  return (
    <>
      {isHeld && (
        <Banner>
          {chat.heldBy ?? "A teammate"} is getting an answer — yours goes to Tolvo as soon as it can take it.
        </Banner>
      )}
      {!isHeld && isNotePending && chat.streaming && <Banner>{noteBanner(chat.streaming)}</Banner>}
      {banner && (
        <Banner look="rounded-t-sheet bg-warning-soft border-warning-line text-soft">
          <Spinner size="xs" className="mr-2 align-[-1px]" />
          {banner.text}
          {banner.showButton && (
            <SecondaryButton
              size="xs"
              className="ml-2.5"
              data-tip="Start now with the documents that are ready — the answer will name the documents that weren't included"
              onClick={proceed}
            >
              Start with what's ready
            </SecondaryButton>
          )}
        </Banner>
      )}
    </>
  );
}

/**
 * The status role lets screen readers announce a changed text without moving the focus. A given
 * look replaces the default colours instead of adding to them.
 */
const Banner = ({ look = "border-line text-muted", children }: { look?: string; children: ReactNode }) => (
  <div role="status" className={`border-b px-4 py-2 text-ui ${look}`}>
    {children}
  </div>
);
