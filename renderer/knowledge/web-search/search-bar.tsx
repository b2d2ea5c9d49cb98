/** Starts a search of the web for the matter: what to find, and in which sources. */
import { useMutation } from "convex/react";
import { Search } from "lucide-react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { CheckBox, FieldNote, PrimaryButton, SteadyLabel } from "../../kit";
import { useConfirmedSend } from "./confirmed-send";
import { MAX_ASK, MIN_ASK, SOURCES, type SourceId } from "./web-search-words";

/**
 * The browser's focus follows autoFocus when the input mounts, so changing it on a bar already on
 * screen does nothing. It works for "New search" because the bar mounts afresh when the detail
 * view closes.
 */
type SearchBarProps = { matterId: Id<"projects">; autoFocus: boolean; onStarted: (id: string) => void };

/**
 * Holds the words and the chosen sources, and sends them through useConfirmedSend, which supplies
 * the busy flag, the problem and the dialog shown below the form.
 */
export function SearchBar({ matterId, autoFocus, onStarted }: SearchBarProps) {
  const start = useMutation(backend.investigations.start);
  const [text, setText] = useState("");
  const [sources, setSources] = useState<readonly SourceId[]>(["web"]);
  // The words are cleared in this callback, which receives the new search's id, so they stay in
  // the field until a search has started. The chosen sources are kept for the next one.
  const sending = useConfirmedSend<{ investigationId: string }>({ matterId }, ({ investigationId }) => {
    setText("");
    onStarted(investigationId);
  });
  // The trimmed words are both measured and sent: "  liens  " counts as 5 characters. maxLength
  // applies to the untrimmed text.
  const ask = text.trim();
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // Repeats the button's length test, so a submit that doesn't come from the button meets the
    // same minimum.
    if (ask.length < MIN_ASK) return;
    // The request is a function because it takes confirmKeys as an argument; where there are none,
    // the field is left out altogether. The sources are copied because the state is a readonly
    // array.
    void sending.send("web-search-start", (confirmKeys) =>
      start({ matterId, ask, sources: [...sources], ...(confirmKeys && { confirmKeys }) }),
    );
  };
  // Makes a new array each time, so React sees the change. Ticking adds at the end and unticking
  // removes: from ["web"], adding a second source and dropping "web" leaves just the second.
  const look = (id: SourceId, isOn: boolean) =>
    setSources(isOn ? [...sources, id] : sources.filter((each) => each !== id));
  // The dialog stands outside the form, so a button or submit event within it can't set off this
  // form's onSubmit.
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-2">
      <form
        onSubmit={submit}
        className="overflow-clip rounded-sheet border border-line-field bg-surface has-[input[type=text]:focus]:outline-2 has-[input[type=text]:focus]:-outline-offset-1 has-[input[type=text]:focus]:outline-focus"
      >
        <div className="flex items-center gap-3 py-2.5 pr-2 pl-4">
          <Search aria-hidden="true" className="icon text-soft" />
          <input
            type="text"
            // biome-ignore lint/a11y/noAutofocus: only after "New search", which asks for it
            autoFocus={autoFocus}
            aria-label="What to search the web for"
            placeholder="What should Tolvo find? e.g. code violations at Oakwood Apartments, Boca Raton, since 2022"
            maxLength={MAX_ASK}
            value={text}
            onChange={({ target }) => setText(target.value)}
            className="h-8 min-w-0 flex-1 bg-transparent text-read text-ellipsis outline-none"
          />
          <PrimaryButton type="submit" size="ask" disabled={sending.isBusy || ask.length < MIN_ASK}>
            <SteadyLabel show={sending.isBusy ? "Starting…" : "Search"} labels={["Search", "Starting…"]} />
          </PrimaryButton>
        </div>
        <fieldset className="flex flex-wrap items-center gap-x-5 gap-y-1.5 border-t border-line px-4 py-2 text-ui">
          <legend className="float-left text-muted">Look in</legend>
          {SOURCES.map(({ id, label, hint }) => (
            <span key={id} data-tip={hint} className="inline-flex">
              <CheckBox checked={sources.includes(id)} onChange={(isOn) => look(id, isOn)}>
                {label}
              </CheckBox>
            </span>
          ))}
          <span className="ml-auto text-small text-muted">
            <strong className="font-semibold text-soft">This searches the public web.</strong> Only your words are used
            to search — never the matter's files.
          </span>
        </fieldset>
      </form>
      {sending.problem && <FieldNote error={sending.problem} />}
      {sending.dialog}
    </div>
  );
}
