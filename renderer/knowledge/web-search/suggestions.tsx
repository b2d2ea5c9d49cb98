/** Searches that the assistant proposed; a person of the firm decides on each, and may change its words. */
import { useMutation } from "convex/react";
import { Search } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { CAPS, FieldNote, GroupHead, LinkButton, Paper, PlainButton, PrimaryButton } from "../../kit";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { useConfirmedSend } from "./confirmed-send";
import { type Investigation, MAX_ASK, MIN_ASK, SOURCE_STAMP } from "./web-search-words";

/**
 * onActiveChat is optional, and without it a row leaves out its link to the chat that the
 * suggestion came from.
 */
type Shared = { onStarted: (id: string) => void; onActiveChat?: SectionPageProps["onActiveChat"] };

/**
 * The key is the suggestion's id, so words being edited stay with their own row when another is
 * run or dismissed.
 */
export const Suggestions = ({ rows, ...shared }: Shared & { rows: readonly Investigation[] }) => (
  <section className="grid grid-cols-[minmax(0,1fr)] gap-2">
    <GroupHead label="Suggested by Tolvo" count={rows.length} />
    <Paper>
      {rows.map((row) => (
        <SuggestionRow key={row.id} row={row} {...shared} />
      ))}
    </Paper>
  </section>
);

/**
 * Each row keeps its own words, busy flag, problem and dialog, so one suggestion can be sent while
 * another is edited.
 */
function SuggestionRow({ row, onStarted, onActiveChat }: Shared & { row: Investigation }) {
  const investigationId = row.id;
  const chatId = row.suggestedFromChatId;
  const runSuggestion = useMutation(backend.investigations.runSuggestion);
  const dismiss = useMutation(backend.investigations.dismissSuggestion);
  // The goal fills the field once, when the row mounts; a later change to row.goal doesn't
  // overwrite what was typed.
  const [text, setText] = useState(row.goal);
  // Unlike the search bar, nothing is cleared here: the row goes away once the search's status is
  // no longer "suggested" and SearchPage filters it out.
  const sending = useConfirmedSend<{ investigationId: string }>({ investigationId }, (answer) =>
    onStarted(answer.investigationId),
  );
  const ask = text.trim();
  // The button and the Enter key share this test, so neither sends while a request runs or while
  // the trimmed words are too short.
  const canSend = !sending.isBusy && ask.length >= MIN_ASK;
  // Sends the edited words along with the suggestion's id, so the search runs on what the field
  // says and not on the original goal.
  const search = () =>
    sending.send("web-search-run-suggestion", (confirmKeys) =>
      runSuggestion({ investigationId, ask, ...(confirmKeys && { confirmKeys }) }),
    );
  // Dismiss goes through sending.run and so shares the busy flag with Search: while one is under
  // way, both buttons are disabled. It doesn't depend on the words, so an emptied field can still
  // be dismissed.
  return (
    <div className="border-t border-line px-4 py-2">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <Search aria-hidden="true" className="icon icon-sm text-accent" />
        <input
          type="text"
          aria-label="Suggested search"
          title={text}
          maxLength={MAX_ASK}
          value={text}
          onChange={({ target }) => setText(target.value)}
          onKeyDown={(event) => {
            // There is no form here, so Enter has to be handled by hand. An Enter that picks a
            // character in an input method, as for Japanese, is let by, or it would send
            // half-written words.
            if (event.key === "Enter" && !event.nativeEvent.isComposing && canSend) void search();
          }}
          className="-ml-2 h-8 min-w-0 flex-[1_1_16rem] rounded-control border border-transparent bg-transparent px-2 text-ellipsis hover:border-line-field focus:border-transparent focus:outline-2 focus:-outline-offset-1 focus:outline-focus"
        />
        <span className="ml-auto flex flex-none flex-wrap items-center gap-3 text-ui">
          <span className={CAPS}>{row.sources.map((source) => SOURCE_STAMP[source] ?? source).join(" · ")}</span>
          {chatId && onActiveChat && <LinkButton onClick={() => onActiveChat(chatId)}>From a chat →</LinkButton>}
          <PlainButton
            size="sm"
            disabled={sending.isBusy}
            onClick={() => void sending.run("web-search-dismiss", () => dismiss({ investigationId }))}
          >
            Dismiss
          </PlainButton>
          <PrimaryButton size="sm" disabled={!canSend} onClick={search}>
            Search
          </PrimaryButton>
        </span>
      </div>
      {sending.problem && <FieldNote error={sending.problem} className="pl-7" />}
      {sending.dialog}
    </div>
  );
}
