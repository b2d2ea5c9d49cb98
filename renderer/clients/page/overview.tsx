/** A client at a glance: its matters and notes, with how it is reached and who looks after it beside them. */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import { Bones, Door, EditButton, Fact, Facts, GroupHead, PrimaryButton } from "../../kit";
import { isClient } from "../../people/directory";
import { StatusStamp } from "../status-stamp";
import { ClientActivity } from "./client-activity";
import { type Client, contactFacts, type FirmMember, memberName } from "./client-facts";
import { ClientMatters, type PartyMatter } from "./client-matters";

/**
 * How many entries ClientActivity is asked to show here; the button in that section's head leads
 * to all of them.
 */
const RECENT_ACTIVITY = 5;

type OverviewProps = {
  client: Client;
  /**
   * Undefined while the members are still loading. A client with a lead attorney then gets "…" as
   * the placeholder of that fact, so that it doesn't read "none" for a moment.
   */
  members: readonly FirmMember[] | undefined;
  /**
   * Decided by the caller and not read off the client's `entityType`. It swaps Notes for
   * Background, and Contact with Relationship for the company profile.
   */
  isCompany: boolean;
  /**
   * Reached from here only once the matters have loaded and there are none.
   */
  onNewMatter: () => void;
  /** To what is known about the client, where it is edited. */
  onEdit: () => void;
  onChangeRole?: (matter: PartyMatter) => void;
  onAllActivity: () => void;
};

/**
 * The matters have three states: `undefined` while loading draws bones and passes no count, an
 * empty list passes 0 and offers the first matter, and anything longer is left to ClientMatters,
 * which gets `onChangeRole` as it came.
 */
export function ClientOverview(props: OverviewProps) {
  const { client, members, isCompany, onEdit } = props;
  // Convex runs the query again when its data changes, so the first matter opened replaces the
  // empty panel by itself.
  const matters = useQuery(backend.parties.listMatters, { partyId: client._id });
  // Notes of nothing but spaces become the empty text. The paragraph below therefore tests with
  // `||` and not `??`, and shows the placeholder in the muted colour for them too.
  const notes = client.notes?.trim();
  return (
    // Heads with and without a button are equally high, so that the papers beside each other begin on one line.
    <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-x-7 gap-y-5 [&_div:has(>h2)]:min-h-7 @4xl:grid-cols-[minmax(0,1fr)_320px]">
      <div className="grid grid-cols-[minmax(0,1fr)] gap-5">
        {matters && matters.length > 0 ? (
          <ClientMatters matters={matters} onChangeRole={props.onChangeRole} isCompany={isCompany} />
        ) : (
          <Door label="Matters" count={matters && 0}>
            {matters ? (
              <div className="flex flex-wrap items-center justify-between gap-3 p-4">
                <span className="text-muted">No matters on file yet.</span>
                <PrimaryButton size="sm" onClick={props.onNewMatter}>
                  Open first matter
                </PrimaryButton>
              </div>
            ) : (
              <Bones className="p-4" />
            )}
          </Door>
        )}
        <Door label={isCompany ? "Background" : "Notes"} actions={<EditButton onClick={onEdit} />}>
          <p className={`p-4 whitespace-pre-wrap wrap-anywhere ${notes ? "text-soft" : "text-muted"}`}>
            {notes ||
              (isCompany
                ? "No background yet. Add what Tolvo should know about the company on every matter."
                : "No notes yet.")}
          </p>
        </Door>
      </div>
      <div className="grid grid-cols-[minmax(0,1fr)] gap-5">
        {isCompany ? (
          <CompanyProfile company={client} onEdit={onEdit} />
        ) : (
          <>
            <Contact client={client} onEdit={onEdit} />
            <Door label="Relationship">
              <Facts look="apart" className="p-4">
                <Fact label="Status" empty="not a client">
                  {isClient(client) ? <StatusStamp client={client} /> : undefined}
                </Fact>
                <Fact label="Lead attorney" empty={client.relationshipAttorneyId && !members ? "…" : "none"}>
                  {memberName(members, client.relationshipAttorneyId)}
                </Fact>
              </Facts>
            </Door>
          </>
        )}
      </div>
      <section className="grid min-w-0 grid-cols-[minmax(0,1fr)] gap-2 @4xl:col-span-2">
        <GroupHead label="Recent activity">
          <EditButton label="View all activity" onClick={props.onAllActivity} />
        </GroupHead>
        <ClientActivity partyId={client._id} shown={RECENT_ACTIVITY} />
      </section>
    </div>
  );
}

function Contact({ client, onEdit }: { client: Client; onEdit: () => void }) {
  // Both the rows and the count in the head come from this one list, so a fact added to
  // contactFacts appears in both.
  const facts = contactFacts(client);
  // An empty text counts as missing just like `undefined`: with two such values the head reads
  // "Contact · 2 missing", and with none the accent part is left out.
  const missing = facts.filter(({ value }) => !value).length;
  const label = <>Contact{missing > 0 && <span className="text-accent-ink"> · {missing} missing</span>}</>;
  return (
    <Door label={label} actions={<EditButton onClick={onEdit} />}>
      <Facts look="above" className="p-4">
        {facts.map((fact) => (
          <Fact key={fact.label} label={fact.label}>
            {fact.value && <span className="whitespace-pre-line">{fact.value}</span>}
          </Fact>
        ))}
      </Facts>
    </Door>
  );
}

/**
 * The company is held in a Client record as well, with its industry in `employer`. An empty list
 * of websites is turned into `undefined`, so that Fact gets nothing to show and not an empty
 * array.
 */
function CompanyProfile({ company, onEdit }: { company: Client; onEdit: () => void }) {
  // Goes by position: contactFacts has to give the phone second and the address third. Another
  // order there would put the values under the wrong labels here.
  const [, phone, address] = contactFacts(company);
  return (
    <Door label="Company profile" actions={<EditButton onClick={onEdit} />}>
      <Facts look="above" className="p-4">
        <Fact label="Industry">{company.employer?.trim()}</Fact>
        <Fact label="Websites">
          {company.websites.length > 0 ? company.websites.map(({ url }) => <div key={url}>{url}</div>) : undefined}
        </Fact>
        <Fact label="Main address">{address?.value}</Fact>
        <Fact label="Main phone">{phone?.value}</Fact>
      </Facts>
    </Door>
  );
}
