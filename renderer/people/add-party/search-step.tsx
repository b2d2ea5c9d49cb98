/*
 * Shows the search list of the dialog and turns a pick into the next step. For each typed text,
 * findForMatter splits the matches into people of the client's matters and the rest of the firm,
 * and toRow makes rows of both; if a typed text matches nobody, the list offers another name for
 * the client or a new party. People's rows carry their party id and the offers carry fixed ids, so
 * a pick is told apart by its id: a known party goes on to the role step, anything else to the
 * create step.
 */
import { Plus } from "lucide-react";
import { useCallback } from "react";
import type { Say } from "../../../shared/edition-words";
import { PersonPicker, type PickerGroup, type PickerRow, Stamp } from "../../kit";
import { useSay } from "../../platform/firm";
import type { PartyRecord } from "../directory";
import { PartyFace } from "../party-face";
import { isOrganization } from "../party-roles";
import { contactLine, findForMatter, recentLine } from "./found-parties";
import type { AddParty } from "./use-add-party";

/**
 * Must never equal a party's id, because onPick looks for a party with the picked id first.
 */
const ALIAS = "alias-of-client";
const NEW = "new-party";

/** The firm's people, those of the client's other matters first; whoever isn't there can be made from here. */
export function SearchStep(props: {
  flow: AddParty;
  initialQuery?: string | undefined;
  /** Nobody from the other side is the client under another name. */
  isOtherSide?: boolean | undefined;
  typed: string;
  onType: (typed: string) => void;
}) {
  const say = useSay();
  const { isOtherSide } = props;
  const { go, current, recent, client } = props.flow;
  const groups = useCallback(
    (typed: string): PickerGroup[] => {
      // recent may still be loading; until it is here, its people simply stand in the firm's list.
      // The picker gets no groups before current has arrived, so a directory on its way isn't
      // taken for a search without matches.
      const { ofClient, ofFirm } = findForMatter(typed, current ?? [], recent ?? []);
      if (typed && ofClient.length + ofFirm.length === 0) return [nobody(typed, isOtherSide ? undefined : client, say)];
      // A recent entry has no entity type, so it is looked up here. Somebody missing from current
      // still gets a row, stamped "Party".
      const records = new Map(current?.map((party) => [party._id, party]));
      const recentRows = ofClient.map((entry) =>
        toRow(entry.partyId, entry.name, recentLine(entry, say), records.get(entry.partyId)),
      );
      const firmRows = ofFirm.map((party) => toRow(party._id, party.name, contactLine(party), party));
      const label = ofClient.length > 0 ? say("All firm parties") : say("Firm parties");
      return [
        { id: "recent", label: say("On this client's other matters"), rows: recentRows },
        { id: "firm", label, rows: firmRows },
      ];
    },
    [current, recent, client, isOtherSide, say],
  );
  return (
    <PersonPicker
      label={say("Search the firm's people")}
      placeholder="Search by name, email or phone…"
      initialQuery={props.initialQuery}
      onType={props.onType}
      groups={current && groups}
      verb="Add"
      empty={say("No parties in the firm yet. Add your first one below.")}
      onPick={({ id, name }) => {
        // The recent list is asked second, for people whom current doesn't hold; without it,
        // picking one of them would open the form for a new party.
        const found =
          current?.find((party) => party._id === id)?._id ?? recent?.find(({ partyId }) => partyId === id)?.partyId;
        if (found) go({ id: "role", party: { id: found, name } });
        else go({ id: "create" }, props.typed, id === ALIAS);
      }}
    />
  );
}

const toRow = (id: string, name: string, facts: string, party: PartyRecord | undefined): PickerRow => ({
  id,
  name,
  face: <PartyFace name={name} entityType={party?.entityType} />,
  facts,
  mark: <Stamp tone="plain">{kindOf(party)}</Stamp>,
});

function kindOf(party: PartyRecord | undefined): string {
  if (!party) return "Party";
  // A record without a type counts as an individual. A type that is neither that nor an
  // organization is shown as it is stored.
  const { entityType = "individual" } = party;
  if (isOrganization(entityType)) return "Organization";
  return entityType === "individual" ? "Individual" : entityType;
}

/** Nobody goes by this name: it may be another name of the client, or belong to somebody new. */
function nobody(typed: string, client: PartyRecord | undefined, say: Say): PickerGroup {
  // Typing the client's own name in other capitals is no new name: for "harlow freight" and the
  // client "Harlow Freight" only the new party is offered.
  const isOther = client !== undefined && client.name.toLowerCase() !== typed.toLowerCase();
  return {
    id: "nobody",
    rows: [
      ...(isOther
        ? [
            {
              id: ALIAS,
              name: client.name,
              face: <PartyFace name={client.name} entityType="corporation" />,
              facts: (
                <>
                  Same organization — record <strong className="font-semibold text-ink">{typed}</strong> as another name
                  it goes by
                </>
              ),
              mark: <Stamp tone="plain">{say("Client on this matter")}</Stamp>,
            },
          ]
        : []),
      {
        id: NEW,
        name: `New party: ${typed}`,
        isUsual: true,
        face: (
          <span className="grid size-7 flex-none place-items-center text-accent">
            <Plus aria-hidden="true" className="icon" />
          </span>
        ),
      },
    ],
  };
}
