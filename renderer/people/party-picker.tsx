/** Finds somebody in the firm's directory by typing, or makes a new record after asking about similar names. */
import { useMutation } from "convex/react";
import { Plus } from "lucide-react";
import { type KeyboardEvent, useEffect, useId, useMemo, useRef, useState } from "react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { plainLetters } from "../../shared/text/plain-letters";
import {
  entryByArrow,
  type FieldAria,
  Floating,
  guardAction,
  INPUT,
  LINK,
  MIN_SEARCH_CHARS,
  searchRows,
  useEscapeKey,
  usePressOutside,
} from "../kit";
import { isClient, isNamed, type PartyRecord, useDirectory } from "./directory";
import { findNear, MOST_OFFERED, nearMatches } from "./near-matches";
import { SamePartyAsk } from "./same-party-ask";

/**
 * Caps the rows drawn and reached by arrow keys. With 40 found, 25 are listed and the line below
 * says "15 more".
 */
const LISTED_AT_ONCE = 25;
const WORDS = {
  client: { placeholder: "Search or add a client", create: "Create new client", noun: "client" },
  party: { placeholder: "Search or add a party", create: "Create new party", noun: "party" },
} as const;

/**
 * The parent owns `value`; the picker reports a choice through `onChange` and keeps only the text
 * and the state of the list. The ARIA props of a surrounding `Field` are passed on to the input.
 */
type PartyPickerProps = {
  organizationId: Id<"organizations">;
  value: Id<"parties"> | undefined;
  onChange: (partyId: Id<"parties">, name: string) => void;
  autoFocus?: boolean;
  /**
   * Filters nothing: "client" changes the wording and marks the rows of parties who aren't
   * clients, and any other value gets the wording for a party.
   */
  roleFilter?: string;
  disabled?: boolean;
  /** Its name where no `Field` gives one. */
  ariaLabel?: string;
} & Partial<FieldAria>;

/**
 * Typing feeds `useFound`, whose rows are listed under the input. A click, Return or Tab ends in
 * `finish` for a known party, or in `makeNew` for an unknown name, which may first put a question
 * into the list. The focus stays in the input throughout; `pointed` marks the row that the arrow
 * keys have reached.
 */
export function PartyPicker(props: PartyPickerProps) {
  const { organizationId, value, onChange, autoFocus, roleFilter, disabled, ariaLabel, ...aria } = props;
  const words = WORDS[roleFilter === "client" ? "client" : "party"];
  // `current` is what the search runs over; `directory` serves the check for similar names and the
  // name shown, and is undefined while it loads.
  const { directory, current } = useDirectory(organizationId);
  const create = useMutation(backend.parties.create);
  const [typed, setTyped] = useState("");
  const [isOpen, setIsOpen] = useState(false);
  const [isCreating, setIsCreating] = useState(false);
  const [error, setError] = useState<string>();
  // Set while the question about similar names is open. It belongs to the text typed at that
  // moment, so each change of the text clears it.
  const [candidates, setCandidates] = useState<PartyRecord[]>();
  // A key of `choices`: a party's id, "create", "same no", or "same " and a party's id.
  const [pointed, setPointed] = useState<string>();
  const shownName = useShownName(value, directory);
  const control = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const panel = useRef<HTMLDivElement>(null);
  const listId = useId();

  // Searching and creating use the trimmed text, while the input keeps `typed` as it is; otherwise
  // the space between two words would vanish as it is typed.
  const name = typed.trim();
  const isSearching = name.length >= MIN_SEARCH_CHARS;
  const wanted = isSearching ? name : "";
  const found = useFound(wanted, current);
  // Differences in case don't count: "omar reyes" finds "Omar Reyes", which Return or Tab then
  // takes, and no new record is offered.
  const exact = found.find((party) => party.name.toLowerCase() === name.toLowerCase());
  // Waits for the directory, since without it no similar name could be found and a duplicate would
  // be made unasked.
  const canCreate = isSearching && directory !== undefined && !exact;
  const listed = found.slice(0, LISTED_AT_ONCE);

  const close = () => {
    setIsOpen(false);
    setPointed(undefined);
  };
  // With nothing typed there is nothing to put away: the press belongs to the dialog around.
  useEscapeKey(
    () => {
      // Escape throws the text away and leaves the field, so the chosen party's name shows again.
      close();
      setTyped("");
      field.current?.blur();
    },
    isOpen && typed !== "",
  );
  // Unlike Escape, a press elsewhere keeps the text, so that the note about an undecided name can
  // appear under the field.
  usePressOutside([panel, control], () => isOpen && setIsOpen(false));
  useEffect(() => {
    // A dialog gives the focus by itself; on a page it would stay where the pressed button was.
    if (autoFocus && !field.current?.closest('[role="dialog"]')) field.current?.focus();
  }, [autoFocus]);

  // The one way in which a choice is made, for known and new parties alike. The name is stored
  // before the parent hears of it, because the directory may not hold a new record yet. Clearing
  // the text lets the input go back to showing that name.
  const finish = (id: Id<"parties">, chosenName: string) => {
    shownName.set(chosenName);
    onChange(id, chosenName);
    setTyped("");
    setCandidates(undefined);
    close();
  };
  // Creates at once with `confirmNew`; without it, any similar name opens the question instead and
  // nothing is written. `others` are the rows listed when Return was pressed: "karen" may be too
  // short to resemble "Karen L. Whitcomb" in spelling, yet that row must lead to the question.
  const makeNew = async (confirmNew: boolean, others: readonly PartyRecord[] = []) => {
    // Return reaches this even while the button is disabled, so the conditions are checked here
    // again.
    if (!canCreate || isCreating) return;
    // The Set drops a record found both ways. Similar names come first, so they are the last to be
    // lost when the list is cut.
    const near = confirmNew ? [] : [...new Set([...nearMatches(name, directory), ...others])];
    if (near.length > 0) {
      setCandidates(near.slice(0, MOST_OFFERED));
      return;
    }
    // Puts the question away, so that the row with "Creating…" takes its place.
    setCandidates(undefined);
    setIsCreating(true);
    // `finish` runs only once the mutation has given an id. If that fails, the text and the open
    // list stay, and the error shows in the list.
    await guardAction(
      async () => finish(await create({ organizationId, name, ...(confirmNew && { confirmNew }) }), name),
      {
        area: "party-create",
        ids: { organizationId },
        fallback: "Couldn't create that party — try again.",
        onStart: () => setError(undefined),
        onError: setError,
      },
    );
    setIsCreating(false);
  };

  // Everything that the arrow keys reach, in the order in which it stands.
  const choices = new Map<string, () => unknown>(
    listed.map((party) => [party._id, () => finish(party._id, party.name)]),
  );
  // Follows the same conditions as the markup below, so a key never points at a row that isn't
  // drawn. The "same " prefix keeps a party that is both listed and asked about as two entries;
  // with the bare id the second would overwrite the first and be out of reach of the arrows.
  if (canCreate && candidates) {
    for (const party of candidates) choices.set(`same ${party._id}`, () => finish(party._id, party.name));
    choices.set("same no", () => makeNew(true));
  } else if (canCreate) choices.set("create", () => makeNew(false));

  // Gives a row the id to which `aria-activedescendant` refers. An id may hold no spaces, so "same
  // no" ends in "same-no". The rows stay out of the Tab order because the focus remains in the
  // input.
  const rowProps = (key: string) => ({
    id: `${listId}-${key.replaceAll(" ", "-")}`,
    role: "option",
    tabIndex: -1,
    "aria-selected": pointed === key,
  });
  // Hovering tints a row only while none is pointed at; otherwise two rows would look chosen.
  const rowLook = (key: string) =>
    `flex min-h-8 w-full items-center gap-3 rounded-control px-2.5 text-left disabled:opacity-60 ${
      pointed === key
        ? "bg-action-soft forced-colors:outline"
        : pointed === undefined
          ? "not-disabled:hover:bg-action-soft"
          : ""
    }`;
  // Handles the keys in the input, since the rows never take the focus from it.
  const onKeyDown = (press: KeyboardEvent) => {
    // While an input method composes characters, Return and the arrows belong to it and not to the
    // list.
    if (press.nativeEvent.isComposing) return;
    if (press.key === "Tab") {
      // Leaving with a full name typed counts as choosing it. Anything less only closes the list
      // and keeps the text.
      if (isOpen && exact) finish(exact._id, exact.name);
      else close();
    }
    if (press.key === "Enter" && isOpen && isSearching) {
      // Return must not send a form whose client is still the one of before.
      press.preventDefault();
      // The row pointed at wins over an exact match, so the arrows can still lead to another
      // party.
      const chosen = pointed ?? exact?._id;
      if (chosen !== undefined && !isCreating) choices.get(chosen)?.();
      // Whoever looks for somebody types a piece of the name: that alone must not become a record.
      else if (!candidates) void makeNew(false, listed);
    }
    // Undefined for a closed list or a key that moves nothing; the row pointed at then stays as it
    // was.
    const next = isOpen ? entryByArrow(press, [...choices.keys()], pointed) : undefined;
    if (next === undefined) return;
    setPointed(next);
    // The browser scrolls by itself only to what has the focus, which a row never has.
    document.getElementById(rowProps(next).id)?.scrollIntoView({ block: "nearest" });
  };

  // Left with a name that is nobody's yet: it stays in sight, and so does what is missing.
  const isUndecided = !isOpen && !value && isSearching;
  return (
    <div ref={control} className="relative">
      <input
        ref={field}
        type="text"
        {...aria}
        role="combobox"
        aria-label={ariaLabel}
        aria-expanded={isOpen && isSearching}
        aria-controls={listId}
        aria-autocomplete="list"
        aria-activedescendant={pointed && isOpen ? rowProps(pointed).id : undefined}
        autoComplete="off"
        spellCheck={false}
        data-first-focus={autoFocus ? "" : undefined}
        disabled={disabled}
        placeholder={words.placeholder}
        value={isOpen || isUndecided ? typed : shownName.name}
        title={isOpen ? undefined : shownName.name || undefined}
        onFocus={() => setIsOpen(true)}
        onClick={() => setIsOpen(true)}
        onChange={(event) => {
          setTyped(event.target.value);
          // The question, the row pointed at and the error all concerned the former text. A
          // question left open would offer parties similar to another name.
          setCandidates(undefined);
          setPointed(undefined);
          setError(undefined);
          setIsOpen(true);
        }}
        onKeyDown={onKeyDown}
        className={`h-9 truncate ${INPUT}`}
      />
      {isUndecided && canCreate && (
        <p role="status" className="mt-1 text-small text-soft">
          {found.length > 0 ? "Nobody is chosen yet." : "Not on file yet."}{" "}
          <button
            type="button"
            className={LINK}
            onClick={() => {
              // Focusing opens the list, which is where the question or an error from `makeNew` is
              // drawn.
              field.current?.focus();
              void makeNew(false);
            }}
          >
            {words.create}
          </button>
        </p>
      )}
      {isOpen && isSearching && (
        // The field keeps the focus while something in the list is pressed.
        <Floating
          panelRef={panel}
          role="group"
          aria-label={words.placeholder}
          isAsWide
          maxHeight={360}
          className="p-1"
          onMouseDown={(press) => press.preventDefault()}
        >
          {directory === undefined && (
            <p role="status" className="px-2.5 py-1.5 text-muted">
              Loading…
            </p>
          )}
          <div id={listId} role="listbox" aria-label={words.placeholder}>
            {listed.map((party) => (
              <button
                key={party._id}
                type="button"
                {...rowProps(party._id)}
                title={party.name}
                onClick={() => finish(party._id, party.name)}
                className={`${rowLook(party._id)} ${party._id === value ? "bg-accent-soft" : ""}`}
              >
                <PartyFacts party={party} isSoughtAsClient={roleFilter === "client"} />
              </button>
            ))}
            {canCreate && candidates && (
              <SamePartyAsk
                // An opponent of the same name is somebody the firm knows, and no client.
                noun={candidates.some(isClient) ? words.noun : "party"}
                candidates={candidates}
                onUseExisting={(party) => finish(party._id, party.name)}
                onCreateNew={() => void makeNew(true)}
                createNewLabel={`create "${name}" as a new ${words.noun}`}
                creating={isCreating}
                answerProps={(key) => rowProps(`same ${key}`)}
              />
            )}
            {canCreate && !candidates && (
              <div role="presentation" className={listed.length > 0 ? "mt-1 border-t border-line pt-1" : ""}>
                <button
                  type="button"
                  {...rowProps("create")}
                  disabled={isCreating}
                  onClick={() => void makeNew(false)}
                  className={rowLook("create")}
                >
                  <Plus aria-hidden="true" className="icon icon-sm text-accent" />
                  <span className="min-w-0 truncate" title={name}>
                    {isCreating ? `Creating "${name}"…` : `${words.create}: `}
                    {!isCreating && <strong className="font-semibold">{name}</strong>}
                  </span>
                </button>
              </div>
            )}
          </div>
          {found.length > LISTED_AT_ONCE && (
            <p className="px-2.5 py-1.5 text-small text-muted">
              {found.length - LISTED_AT_ONCE} more. Type on to find them.
            </p>
          )}
          {error && (
            <p role="alert" className="px-2.5 py-1.5 text-danger">
              {error}
            </p>
          )}
        </Floating>
      )}
    </div>
  );
}

/**
 * The email helps to tell parties of the same name apart. The note about clients warns whoever
 * seeks a client and doesn't stop the choice.
 */
const PartyFacts = ({ party, isSoughtAsClient }: { party: PartyRecord; isSoughtAsClient: boolean }) => (
  <>
    <span dir="auto" className="max-w-full truncate font-medium">
      {party.name}
    </span>
    {isSoughtAsClient && !isClient(party) && (
      <span className="flex-none text-small text-accent-ink">not a client so far</span>
    )}
    {party.email && <span className="min-w-0 truncate text-small text-muted">{party.email}</span>}
  </>
);

/** Who goes by the text, then whoever has a name close to it. */
function useFound(wanted: string, current: readonly PartyRecord[] | undefined): readonly PartyRecord[] {
  // Follows each keystroke at once, while `near` lags behind by the pause; the two are joined
  // below.
  const named = useMemo(() => findNamed(wanted, current ?? []), [wanted, current]);
  const near = useNear(wanted, current);
  return useMemo(() => {
    // Compares the records themselves, so a party found by its text isn't listed again for its
    // likeness.
    const listed = new Set(named);
    // Without the test for `wanted`, near matches of the former text would linger for a moment
    // after the field is emptied.
    return wanted ? [...named, ...near.flatMap(({ party }) => (listed.has(party) ? [] : [party]))] : [];
  }, [wanted, named, near]);
}

/**
 * Restarts with each keystroke: letters typed 50 ms apart lead to one search, 90 ms after the
 * last.
 */
const PAUSE_MS = 90;

/** Whoever has a like name. In a large firm that takes a while, so it is looked for once the typing pauses. */
function useNear(wanted: string, current: readonly PartyRecord[] | undefined) {
  // Starts with the present text, so the first render doesn't wait.
  const [sought, setSought] = useState(wanted);
  useEffect(() => {
    const timer = setTimeout(() => setSought(wanted), PAUSE_MS);
    // Cancels the pending search when the text changes or the picker goes away.
    return () => clearTimeout(timer);
  }, [wanted]);
  return useMemo(() => (sought ? findNear(sought, current ?? []) : []), [sought, current]);
}

/**
 * Text of which `plainLetters` leaves nothing finds nobody, instead of being searched for as an
 * empty text.
 */
function findNamed(text: string, current: readonly PartyRecord[]): PartyRecord[] {
  const plain = plainLetters(text);
  return plain ? searchRows(current, plain, (party) => isNamed(party, plain)) : [];
}

/** The name of the party chosen; it stays while the directory doesn't hold the record yet. */
function useShownName(value: string | undefined, directory: readonly PartyRecord[] | undefined) {
  // Set from two sides: by `finish` at the moment of choosing, and from the directory once it
  // knows the party.
  const [name, set] = useState("");
  // Undefined without a value, while the directory loads, and for a record that it doesn't hold
  // yet.
  const known = value && directory?.find((party) => party._id === value)?.name;
  const [seen, setSeen] = useState<string>();
  // Joins id and name, so that both another choice and a renamed party count as a change.
  const now = known === undefined ? undefined : `${value} ${known}`;
  // Updates state while rendering, which React answers by rendering again at once, so the old name
  // isn't painted first. The comparison with `seen` ends that after one round. After a new "Omar
  // Reyes" is made, `known` is undefined and the name from `finish` stays; when the record
  // arrives, the directory's spelling takes over.
  if (now !== seen) {
    setSeen(now);
    if (known !== undefined) set(known);
  }
  return { name, set };
}
