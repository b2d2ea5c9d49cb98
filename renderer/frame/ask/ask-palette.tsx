/*
 * Runs a dialog in which the same text, typed or spoken, both looks up names to open and serves as
 * the question to send. The suggestions, the selected one, the matter a question would go to and
 * the right to ask are worked out from that text on each render. Opening and asking both store a
 * destination and start the dialog's exit; the move itself happens when the exit has ended.
 */
import { useQuery } from "convex/react";
import { type KeyboardEvent, useMemo, useRef, useState } from "react";
import { useLocation } from "react-router";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { AskComposer } from "../../chat/compose/ask-composer";
import { BaseModal, Collapse, Icon, useEscapeKey, useModalExit } from "../../kit";
import { useSay } from "../../platform/firm";
import { leaveThen } from "../../platform/leave-guard";
import { mayAsk } from "../../platform/matter/matter-rights";
import { setPendingAsk, setPendingDeskAsk } from "../../platform/matter/pending-ask";
import { usePlatform } from "../../platform/platform";
import { useUser } from "../../platform/session/user";
import { commandKey } from "../../platform/shortcuts";
import { type AskItem, addressOf, askedMatter, namedPlace, suggest } from "./ask-rules";
import { type AskVoice, useAskVoice } from "./use-ask-voice";

/** One field that opens a matter or page by its name, and takes a question to where it belongs. */
export function AskPalette({ byVoice, onClose }: { byVoice: boolean; onClose: () => void }) {
  const say = useSay();
  const { navigate, openWeb } = usePlatform();
  const { pathname } = useLocation();
  const { activeOrg } = useUser();
  const { matters, clients } = useNamesOnFile(activeOrg?._id);
  const [text, setText] = useState("");
  /** Unset until somebody chooses, or Escape takes it away. */
  const [chosen, setSelection] = useState<number>();
  // While the composer reports its review as open, the suggestions are hidden and requests to
  // close the dialog are ignored.
  const [isReviewing, setIsReviewing] = useState(false);
  // What to do after the exit. A ref is enough, as nothing on screen depends on it, and the
  // callback below reads the value current when the exit ends.
  const leaveFor = useRef<() => void>(undefined);
  // The host is told to close before the path changes. When the palette is merely dismissed, no
  // destination is stored and only onClose runs.
  const { isExiting, beginExit } = useModalExit(() => {
    onClose();
    leaveFor.current?.();
  });

  const items = suggest(text, matters, clients, say);
  // Until somebody chooses, the text itself may point at an item. A choice of -1 means nothing is
  // selected, and ?? keeps it where || would keep it too but lose nothing else than 0: the first
  // item must stay choosable.
  const selection = chosen ?? namedPlace(text, items);
  const selected = items[selection];
  const matterId = askedMatter({ text, items, selected, path: pathname });
  // mayAsk receives undefined both without a matter and while the access is loading, so its answer
  // to undefined decides whether a question can be sent then.
  const isGuest = !mayAsk(useQuery(backend.projects.myAccess, matterId ? { matterId } : "skip"));
  const canAsk = activeOrg !== null && !isGuest;
  const guests = useQuery(backend.projectMembers.listByMatter, matterId ? { matterId } : "skip") ?? [];
  const leave = (go: () => void) => {
    // The first destination wins: a second click or Enter during the exit does not replace it.
    leaveFor.current ??= go;
    beginExit();
  };
  // Addresses with the "external:" prefix lose it and open on the web. The others pass the leave
  // guard, here only after the palette has gone; `ask` takes these two steps the other way round.
  const open = (item: AskItem) => {
    const address = addressOf(item);
    if (address.startsWith("external:")) leave(() => openWeb(address.slice("external:".length)));
    else leave(() => leaveThen(() => navigate(address)));
  };
  const ask = () => {
    const question = text.trim();
    if (!question || !canAsk) return;
    // The question is stored before navigating, so the place that opens finds it waiting. With a
    // matter it goes there and is sent by itself; without one it goes to the active firm's desk.
    const handOver = () => {
      if (matterId) setPendingAsk(matterId, question, { autoSend: true });
      else if (activeOrg) setPendingDeskAsk(activeOrg._id, question);
      const target = matterId ? `/matters/${matterId}` : "/desk";
      if (pathname !== target) navigate(target); // There it would only lead away from the answer.
    };
    // Not before the user has said so: a question that was handed over is asked as soon as its place opens.
    leaveThen(() => leave(handOver));
  };
  // Every edit, spoken ones included, drops the choice: it is a position in the old suggestions
  // and could point at a different item in the new ones.
  const type = (typed: string) => {
    setText(typed);
    setSelection(undefined);
  };
  const names = useMemo(() => [...matters, ...clients].map(({ name }) => name), [matters, clients]);
  const voice = useAskVoice({ text, setText: type, ask, close: beginExit, byVoice, names });
  // Returns true for a key it has dealt with and false to leave the key to the composer. Enter
  // with Shift, Command or Ctrl is left to it, as is Enter with nothing selected.
  const onKey = (press: KeyboardEvent): boolean => {
    // Down stops at the last item and Up at -1, which is no selection. With three items, Down from
    // -1 gives 0, 1, 2 and then stays at 2.
    if (press.key === "ArrowDown" && items.length > 0) setSelection(Math.min(selection + 1, items.length - 1));
    else if (press.key === "ArrowUp" && selection >= 0) setSelection(selection - 1);
    else if (press.key === "Enter" && selected && !press.shiftKey && !press.metaKey && !press.ctrlKey) open(selected);
    else return false;
    // Otherwise the arrows would also move the caret in the field.
    press.preventDefault();
    return true;
  };
  return (
    <BaseModal
      ariaLabel="Ask Tolvo"
      align="palette"
      maxWidth="max-w-xl"
      rounded
      closeOnBackdrop
      isExiting={isExiting}
      onRequestClose={() => !isReviewing && beginExit()}
      bodyClassName=""
    >
      <AskComposer
        variant="dialog"
        autoFocus
        label="Ask Tolvo, or find a matter"
        placeholder={voice.state === "off" ? say("Ask Tolvo, or find a matter or a client") : "What can I do for you?"}
        header={<VoiceHeader voice={voice} />}
        draft={text}
        setDraft={type}
        onKey={onKey}
        isReturnTaken={selected !== undefined}
        onSubmit={ask}
        canSubmit={canAsk}
        onReviewOpenChange={setIsReviewing}
        body={
          items.length > 0 &&
          !isReviewing && <Suggestions items={items} selection={selection} onSelect={setSelection} onOpen={open} />
        }
        footerNote={
          <p role="status">
            {selected ? (
              <>
                <span className="sr-only">{selected.label}. </span>↵ opens the selection. {commandKey("↵")} asks Tolvo
                instead.
              </>
            ) : canAsk ? (
              <>
                Asks in{" "}
                <strong className="inline-block max-w-64 truncate align-bottom font-semibold text-soft">
                  {askTargetName(matterId, matters)}
                </strong>
                {guests.length > 0 && ", read by its guests"}
                {voice.state === "hearing" ? " when you pause" : !text && say(MORE[voice.state] ?? "")}
              </>
            ) : (
              `Type a name to open a matter.${isGuest ? say(" Asking Tolvo stays with the firm.") : ""}`
            )}
          </p>
        }
      />
    </BaseModal>
  );
}

/**
 * Endings for the sentence "Asks in …", hence the leading punctuation. They show only while the
 * field is empty; voice states without an entry add nothing.
 */
const MORE = {
  off: ". Type a question, or a name to open a matter or a client.",
  ready: ", or type your question",
};

/**
 * Rendered even while voice is off, with Collapse closed, so that it can animate in both
 * directions; mounting it on demand would cut off the closing.
 */
function VoiceHeader({ voice }: { voice: AskVoice }) {
  const isHearing = voice.state === "hearing";
  return (
    <Collapse open={voice.state !== "off"} openMs={200} closeMs={160} appear>
      <p role="status" className="flex items-center gap-2 border-b border-line px-5 py-2 text-small text-muted">
        <span
          aria-hidden="true"
          className={`size-2 rounded-full border border-danger ${isHearing ? "animate-wait bg-danger" : ""}`}
        />
        {/* Between two questions the microphone may be closed: then it says how to talk. */}
        {isHearing ? "Hearing you" : voice.label}
        {isHearing && <span className="ml-auto">Say “cancel” to close</span>}
      </p>
    </Collapse>
  );
}

/**
 * The rows are out of the tab order, so focus can stay in the field while its arrow keys move the
 * selection. Moving the pointer over a row selects it too; whichever came last, key or pointer,
 * counts.
 */
function Suggestions(props: {
  items: AskItem[];
  selection: number;
  onSelect: (place: number) => void;
  onOpen: (item: AskItem) => void;
}) {
  const say = useSay();
  // A layer of its own while something is selected: the first Escape only clears the selection.
  useEscapeKey(() => props.onSelect(-1), props.selection >= 0);
  return (
    <div className="border-t border-line px-2 pt-2 pb-1.5">
      <h2 className="px-3 pb-1 text-small text-muted">Open</h2>
      {props.items.map((item, place) => (
        <button
          key={`${item.kind} ${item.id}`}
          ref={place === props.selection ? keepInView : undefined}
          type="button"
          tabIndex={-1}
          onPointerMove={() => props.onSelect(place)}
          onClick={() => props.onOpen(item)}
          className={`flex h-9 w-full items-center gap-3 rounded-control px-3 text-left ${place === props.selection ? "bg-action-soft" : ""}`}
        >
          <Icon name={ICON[item.kind] ?? (item.kind === "nav" ? item.icon : "")} className="icon-sm text-muted" />
          <span dir="auto" title={item.label} className="min-w-0 flex-1 truncate text-left">
            {item.label}
          </span>
          <span className="max-w-1/2 truncate text-small text-muted">
            {item.kind === "matter" && item.sharedBy ? `Shared by ${item.sharedBy}` : say(KIND[item.kind])}
          </span>
          {place === props.selection && <span className="text-muted">↵</span>}
        </button>
      ))}
    </div>
  );
}

/**
 * Serves as the ref of the selected row. Being one fixed function, it runs when a row gains the
 * selection, and with null when a row loses it, not on every render. "nearest" leaves a row that
 * is fully visible where it is.
 */
const keepInView = (row: HTMLElement | null) => row?.scrollIntoView({ block: "nearest" });

/**
 * Pages have no common icon: undefined makes the row fall back to the item's own.
 */
const ICON = { matter: "briefcase", client: "clients", nav: undefined } as const;
const KIND = { matter: "Matter", client: "Client", nav: "Page" };

/**
 * Without a matter the question goes to the desk, named "Research" here. A matter that is not in
 * the list, or not yet loaded, reads "this matter".
 */
function askTargetName(matterId: string | undefined, matters: { _id: string; name: string }[]): string {
  if (!matterId) return "Research";
  return matters.find(({ _id }) => _id === matterId)?.name ?? "this matter";
}

/** The names on file, as far as they have arrived. */
function useNamesOnFile(organizationId: Id<"organizations"> | undefined) {
  // Without a firm both queries are skipped. The lists are then empty, just as they are while
  // loading, so callers need no check for undefined.
  const firm = organizationId ? { organizationId } : "skip";
  const matters = useQuery(backend.projects.list, organizationId ? { organizationId, withShared: true } : "skip") ?? [];
  const clients = useQuery(backend.clients.list, firm) ?? [];
  return { matters, clients };
}
