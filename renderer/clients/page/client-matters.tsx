/** The matters on a client's page, with the client's role on each and the way to change it. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { GroupHead } from "../../kit";
import { partyRoleLabel } from "../../people/party-roles";
import { type LedgerMatterRow, MattersLedger } from "../../platform/matter/matters-ledger";
import { usePlatform } from "../../platform/platform";

/**
 * One element of the array that the listMatters query returns, so a change to that query's result
 * shows up here as a type error.
 */
export type PartyMatter = FunctionReturnType<typeof backend.parties.listMatters>[number];

type ClientMattersProps = {
  matters: readonly PartyMatter[];
  isCompany: boolean;
  /**
   * When this is left out, rows lose their button unless the client is the client of record, whose
   * button needs no handler.
   */
  onChangeRole?: (matter: PartyMatter) => void;
};

export function ClientMatters({ matters, isCompany, onChangeRole }: ClientMattersProps) {
  const { navigate } = usePlatform();
  const rows = matters.map((matter): LedgerMatterRow => {
    const { matterPartyId, matterId, clientOfRecord } = matter;
    const toSettings = () => navigate(`/matters/${matterId}?section=settings`);
    // Falsy means no button. A row without a matterId has none, since there is no matter to act
    // on. With a matterId, a client of record goes to the matter's settings even if onChangeRole
    // is missing; other roles call onChangeRole with the whole matter, or show no button without
    // it.
    const change = matterId && (clientOfRecord ? toSettings : onChangeRole && (() => onChangeRole(matter)));
    return {
      ...matter,
      key: matterPartyId,
      // Every matter of a legal department is its company's.
      subline: !isCompany && (
        <>
          {roleLine(matter)}
          {change && (
            <button
              type="button"
              data-tip={clientOfRecord ? "The client is changed in the matter's Settings" : undefined}
              aria-label={`Change the role on ${matter.matterName}`}
              onClick={change}
              className="relative z-1 ml-2 font-medium text-action underline decoration-line-strong underline-offset-3 opacity-0 group-hover/row:opacity-100 focus-visible:opacity-100"
            >
              change
            </button>
          )}
        </>
      ),
    };
  });
  return (
    <section className="grid grid-cols-[minmax(0,1fr)] gap-2">
      <GroupHead label="Matters" count={matters.length} />
      <MattersLedger rows={rows} navigate={navigate} />
    </section>
  );
}

/**
 * Tells a co-client from the client of record, as both carry the role "client". With role
 * "client", clientOfRecord false and clientOfRecordName "Acme", the line reads "Co-client · client
 * of record: Acme"; without that name it is just "Co-client". Other roles, and the client of
 * record, get the plain label.
 */
function roleLine({ role, clientOfRecord, clientOfRecordName }: PartyMatter): string {
  if (role !== "client" || clientOfRecord) return partyRoleLabel(role);
  return clientOfRecordName ? `Co-client · client of record: ${clientOfRecordName}` : "Co-client";
}
