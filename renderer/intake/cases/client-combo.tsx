import { counted } from "../../../shared/text/counted";
import { plainLetters } from "../../../shared/text/plain-letters";
import { useSay } from "../../platform/firm";
import { type ImportRow, newKeyIn, partyIdIn } from "./proposed-cases";
import { type Entry, TypeAhead } from "./type-ahead";
import type { ImportWizard } from "./use-import-wizard";

const MIN_SEARCH_CHARS = 3;
const MAX_CLIENTS = 6;

/** Whose case it is: a client on file, one that this import brings along, or somebody new. */
export function ClientCombo({ row, wizard }: { row: ImportRow; wizard: ImportWizard }) {
  const say = useSay();
  const { clients, groups } = wizard;
  const { absPath, clientChoice } = row;
  const key = newKeyIn(clientChoice);
  const chosen = clients.find(({ _id }) => _id === partyIdIn(clientChoice));
  const shown =
    key === undefined
      ? chosen
        ? `${chosen.isClosed ? say("Reopen client: ") : ""}${chosen.name}`
        : "…"
      : say`New client: ${groups.get(key)?.name ?? row.newClientName}`;

  const toEntry = ({ _id, name, isClosed }: (typeof clients)[number]): Entry => ({
    key: _id,
    label: name,
    ...(isClosed && { facts: "closed, will be reopened" }),
    onPick: () => wizard.pickClient(absPath, _id),
  });
  // Closed clients are the way back of the few; of two with one name, the current one is meant.
  const byUse = (found: typeof clients) => found.toSorted((a, b) => Number(a.isClosed ?? 0) - Number(b.isClosed ?? 0));
  const exact = (typed: string) =>
    byUse(clients.filter(({ name }) => name.trim().toLowerCase() === typed.toLowerCase()))[0];
  const entriesFor = (typed: string): Entry[] => {
    const wanted = plainLetters(typed);
    if (wanted.length < MIN_SEARCH_CHARS) return [];
    const brought = [...groups].filter(
      ([other, { name }]) => other !== row.clientKey && plainLetters(name).includes(wanted),
    );
    const onFile = byUse(clients.filter(({ name }) => plainLetters(name).includes(wanted))).slice(0, MAX_CLIENTS);
    return [
      ...(exact(typed)
        ? []
        : [{ key: "new", label: say`+ New client “${typed}”`, onPick: () => wizard.nameClient(absPath, typed) }]),
      ...brought.map(([other, { name, count }]) => ({
        key: other,
        label: name,
        facts: `new · ${counted(count, "case")} in this import`,
        onPick: () => wizard.joinGroup(absPath, other),
      })),
      ...onFile.map(toEntry),
    ];
  };
  return (
    <TypeAhead
      label={say("Client for this case")}
      placeholder={say("Search clients or type a new name…")}
      shown={shown}
      disabled={!row.include}
      entriesFor={entriesFor}
      bestFor={(typed) => {
        const same = typed.length < MIN_SEARCH_CHARS ? undefined : exact(typed);
        return same && toEntry(same);
      }}
    />
  );
}
