import { useQuery } from "convex/react";
import { type KeyboardEvent, useRef, useState } from "react";
import { useLocation } from "react-router";
import { api as backend } from "../../../backend/_generated/api";
import { setPendingAsk } from "../../chat/turn/pending-ask";
import { BaseModal, Icon, PrimaryButton, SendGlyph, useEscapeKey, useModalExit } from "../../kit";
import { usePlatform } from "../platform";
import { useUser } from "../session/user";
import { type AskItem, addressOf, askedMatter, suggest } from "./ask-rules";

/** One field that opens a matter or page by its name, and takes a question to where it belongs. */
export function AskPalette({ onClose }: { onClose: () => void }) {
  const { navigate, openWeb } = usePlatform();
  const { pathname } = useLocation();
  const { matters, clients } = useNamesOnFile();
  const [text, setText] = useState("");
  const [selection, setSelection] = useState(-1);
  const leaveFor = useRef<() => void>(undefined);
  const { isExiting, beginExit } = useModalExit(() => {
    onClose();
    leaveFor.current?.();
  });
  // A layer of its own while something is selected: the first Escape only clears the selection.
  useEscapeKey(() => setSelection(-1), selection >= 0);

  const items = suggest(text, matters, clients);
  const selected = items[selection];
  const matterId = askedMatter({ text, items, selected, path: pathname });
  const leave = (go: () => void) => {
    leaveFor.current ??= go;
    beginExit();
  };
  const open = (item: AskItem) => {
    const address = addressOf(item);
    leave(() => (address.startsWith("external:") ? openWeb(address.slice("external:".length)) : navigate(address)));
  };
  const ask = () => {
    const question = text.trim();
    if (!question || !matterId) return;
    leave(() => {
      setPendingAsk(matterId, question, { autoSend: true });
      navigate(`/matters/${matterId}`);
    });
  };
  const onKeyDown = (press: KeyboardEvent) => {
    if (press.key === "ArrowDown" && items.length > 0) setSelection(Math.min(selection + 1, items.length - 1));
    else if (press.key === "ArrowUp" && selection >= 0) setSelection(selection - 1);
    else if (press.key !== "Enter" || (press.shiftKey && !press.metaKey && !press.ctrlKey)) return;
    else if (selected && !press.metaKey && !press.ctrlKey) open(selected);
    else ask();
    press.preventDefault();
  };
  return (
    <BaseModal
      ariaLabel="Ask Tolvo"
      align="palette"
      maxWidth="max-w-xl"
      rounded
      closeOnBackdrop
      isExiting={isExiting}
      onRequestClose={beginExit}
      bodyClassName=""
    >
      <div className="flex items-start gap-3 px-5 py-4">
        <textarea
          // biome-ignore lint/a11y/noAutofocus: the palette is opened to type in it
          autoFocus
          rows={1}
          value={text}
          onChange={(event) => {
            setText(event.target.value);
            setSelection(-1);
          }}
          onKeyDown={onKeyDown}
          aria-label="Ask Tolvo, or find a matter"
          placeholder="Ask Tolvo, or find a matter or a client"
          data-draft-field=""
          className="field-sizing-content max-h-[260px] min-h-6 flex-1 resize-none bg-transparent text-head outline-none placeholder:text-muted"
        />
        <kbd className="mt-0.5 rounded-mark border border-line px-1.5 font-sans text-small text-muted">Esc</kbd>
      </div>
      {items.length > 0 && (
        <div className="border-t border-line px-2 pt-2 pb-1.5">
          <h2 className="px-3 pb-1 text-small text-muted">Open</h2>
          {items.map((item, place) => (
            <button
              key={`${item.kind} ${item.id}`}
              type="button"
              tabIndex={-1}
              onPointerMove={() => setSelection(place)}
              onClick={() => open(item)}
              className={`flex h-9 w-full items-center gap-3 rounded-control px-3 text-left ${place === selection ? "bg-action-soft" : ""}`}
            >
              <Icon name={ICON[item.kind] ?? (item.kind === "nav" ? item.icon : "")} className="icon-sm text-muted" />
              <span className="min-w-0 flex-1 truncate">{item.label}</span>
              <span className="text-small text-muted">{KIND[item.kind]}</span>
              {place === selection && <span className="text-muted">↵</span>}
            </button>
          ))}
        </div>
      )}
      <div className="flex min-h-12 items-center gap-3 border-t border-line py-2 pr-3 pl-5 text-small text-muted">
        <p className="min-w-0 flex-1">
          {selected ? (
            "↵ opens the selection. ⌘↵ asks Tolvo instead."
          ) : matterId ? (
            <>
              Asks in{" "}
              <strong className="font-semibold text-soft">
                {matters.find(({ _id }) => _id === matterId)?.name ?? "this matter"}
              </strong>
              {!text && ". Type a question, or a name to open a matter or a client."}
            </>
          ) : (
            "Type a name to open a matter. A question needs a matter to be asked in."
          )}
        </p>
        {text.trim() && (
          <PrimaryButton size="ask" onClick={ask} disabled={!matterId}>
            <SendGlyph />
            Ask Tolvo
          </PrimaryButton>
        )}
      </div>
    </BaseModal>
  );
}

const ICON = { matter: "briefcase", client: "clients", nav: undefined } as const;
const KIND = { matter: "Matter", client: "Client", nav: "Page" };

/** The names on file, as far as they have arrived. */
function useNamesOnFile() {
  const { activeOrg } = useUser();
  const firm = activeOrg ? { organizationId: activeOrg._id } : "skip";
  const matters = useQuery(backend.projects.list, firm) ?? [];
  const clients = useQuery(backend.clients.list, firm) ?? [];
  return { matters, clients };
}
