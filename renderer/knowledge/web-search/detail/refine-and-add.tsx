/*
 * Sends what the user types as one more search or as a note for replanning, depending on the
 * chosen mode. Both ways share one input and one useConfirmedSend, so busy state, errors and the
 * question about names work alike in either. The input is emptied when the words have gone out;
 * after a refusal or an error they stay for another try.
 */
import { useMutation } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../../backend/_generated/api";
import { FieldNote, INPUT, PrimaryButton, Select, SteadyLabel, ToolSegment } from "../../../kit";
import { useConfirmedSend } from "../confirmed-send";
import { type Investigation, SOURCES, type SourceId } from "../web-search-words";

/**
 * Everything on the form that differs by mode, apart from the source menu and the mutation. The
 * button labels here are repeated in the SteadyLabel below, so a change to one belongs in both.
 */
const MODES = {
  add: {
    label: "Exact words to search",
    placeholder: "e.g. Norfolk Southern private well testing",
    hint: "Adds to this search — its pages join the list.",
    button: "Add",
    maxLength: 200,
  },
  refine: {
    label: "How to change the searches",
    placeholder: "e.g. more recent, only court records, the 2024 lawsuit",
    hint: "Tolvo re-plans the searches from your note.",
    button: "Refine",
    maxLength: 500,
  },
} as const;
/**
 * Measured on the trimmed text: a single letter with spaces around it doesn't count as two.
 */
const MIN_CHARS = 2;

/** Adds one search in the user's own words, or plans all of them anew from a note. */
export function RefineAndAdd({ search }: { search: Investigation }) {
  const { id: investigationId, sources } = search;
  const addQuery = useMutation(backend.investigations.addQuery);
  const refine = useMutation(backend.investigations.refine);
  const [mode, setMode] = useState<keyof typeof MODES>("add");
  // One text for both modes, so switching between them keeps what was typed.
  const [typed, setTyped] = useState("");
  // Begins with the investigation's first source, or "web" if it lists none. The menu appears just
  // when there is a choice, with two sources or more.
  const [source, setSource] = useState<SourceId>(sources[0] ?? "web");
  // Emptying the input hangs on a sent answer, so words held back for confirmation stay in it
  // while the dialog is open.
  const sending = useConfirmedSend<{ investigationId: string }>({ investigationId }, () => setTyped(""));
  const words = MODES[mode];
  const text = typed.trim();
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // The same limit that disables the button, checked again for the submit itself; a submit while
    // busy is dropped by the hook.
    if (text.length < MIN_CHARS) return;
    // The closure fixes mode, text and source at the moment of submitting. If names need
    // confirming, the hook calls it again with their keys, and the same mutation gets the same
    // words.
    void sending.send(mode === "add" ? "web-search-add" : "web-search-refine", (keys) => {
      // On the first call keys is undefined and the spread adds nothing, so confirmKeys is absent
      // rather than empty. The source goes along for an added search; refining takes none.
      const sent = { investigationId, text, ...(keys && { confirmKeys: keys }) };
      return mode === "add" ? addQuery({ ...sent, source }) : refine(sent);
    });
  };
  return (
    <form onSubmit={submit} className="grid grid-cols-[minmax(0,1fr)] justify-items-start gap-2">
      <ToolSegment
        value={mode}
        onChange={setMode}
        options={[
          { id: "add", label: "Add a search" },
          { id: "refine", label: "Refine all" },
        ]}
      />
      <label className="grid w-full gap-1.5 text-ui font-semibold">
        {words.label}
        <span className="relative block font-normal">
          <input
            placeholder={words.placeholder}
            maxLength={words.maxLength}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
            className={`h-9 pr-18! text-body text-ellipsis ${INPUT}`}
          />
          <PrimaryButton
            type="submit"
            size="sm"
            disabled={sending.isBusy || text.length < MIN_CHARS}
            className="absolute top-1 right-1"
          >
            <SteadyLabel show={words.button} labels={["Add", "Refine"]} />
          </PrimaryButton>
        </span>
      </label>
      {mode === "add" && sources.length > 1 && (
        <Select
          look="row"
          aria-label="Where to search"
          value={source}
          onChange={(value) => setSource(sources.find((each) => each === value) ?? source)}
          options={sources.map((id) => ({ value: id, label: SOURCES.find((each) => each.id === id)?.label ?? id }))}
        />
      )}
      {sending.problem ? <FieldNote error={sending.problem} /> : <p className="text-small text-muted">{words.hint}</p>}
      {sending.dialog}
    </form>
  );
}
