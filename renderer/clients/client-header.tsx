/**
 * The top bar of a client's page, or of the company's: the way back to the list, and the name once the page's own is
 * out of view.
 */
import { useQuery } from "convex/react";
import { ChevronLeft } from "lucide-react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { SteadyLabel } from "../kit";
import { useEdition } from "../platform/firm";
import { usePlatform } from "../platform/platform";
import { useUser } from "../platform/session/user";

/**
 * Looks up the party and asks the edition whether it is the in-house company or a client. That one
 * answer decides where the link goes, its wording and its arrow. Once `showsName` turns on, the
 * link shrinks to a small line without the arrow, and the name stands beneath it.
 */
const KINDS = ["Company", "Client"];

type ClientHeaderProps = {
  partyId: Id<"parties">;
  /** While the page's own name is in view, it is not said twice. */
  showsName: boolean;
};

export function ClientHeader({ partyId, showsName }: ClientHeaderProps) {
  const { navigate, AskButton, HeaderAsk, TalkToTolvo } = usePlatform();
  const party = useQuery(backend.parties.get, { partyId });
  const { activeOrg } = useUser();
  // The organization that the party belongs to decides. Until the query has answered, the user's
  // active one stands in, so the kind can still change once the party arrives.
  const { inHouse, companyPartyId, say } = useEdition(party?.organizationId ?? activeOrg?._id);
  const isCompany = inHouse && companyPartyId === partyId;
  const kind = isCompany ? "Company" : say("Client");
  // While the party loads, or when its name is empty, the kind serves as the name, so the line and
  // its title are not blank.
  const name = party?.name || kind;
  return (
    <header className="flex h-14 flex-none items-center gap-3 pr-5 pl-6">
      <div className="grid min-w-0 justify-items-start">
        <button
          type="button"
          data-tip={isCompany ? "Company" : say("All clients")}
          onClick={() => navigate(isCompany ? "/company" : "/clients")}
          className={`inline-flex items-center text-muted hover:text-ink hover:underline ${
            showsName ? "text-[0.6875rem] leading-[0.875rem]" : `gap-1 text-ui ${isCompany ? "" : "-ml-1"}`
          }`}
        >
          {!showsName && !isCompany && <ChevronLeft aria-hidden="true" className="icon icon-sm" />}
          <SteadyLabel show={kind} labels={[...new Set(KINDS.map((label) => say(label)))]} align="start" />
        </button>
        {showsName && (
          <p dir="auto" title={name} className="w-full animate-fade-in truncate text-left font-semibold">
            {name}
          </p>
        )}
      </div>
      <HeaderAsk />
      <span className="-ml-3 flex-1" />
      <AskButton />
      <TalkToTolvo />
    </header>
  );
}
