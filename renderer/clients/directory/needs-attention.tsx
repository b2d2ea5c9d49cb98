/*
 * Shows a firm's hygiene report as shelves of findings, with buttons that settle a finding or lead
 * to where it can be settled. The report is read by a live query; the buttons don't change it on
 * the screen but send mutations, and a recomputed report then comes in through the query. That is
 * why a merge and the removal of a doubled link are both followed by a recompute. useHygieneFixes
 * holds the state of the checks and fixes under way.
 */
import { useMutation, useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { Fragment, type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  Bones,
  EmptyState,
  LinkButton,
  ListBand,
  ListRow,
  SecondaryButton,
  Stamp,
  type StampTone,
  SteadyLabel,
  tellFailure,
} from "../../kit";
import { MergeClientModal } from "../../people/party/merge-client-modal";

type PartyId = Id<"parties">;
/**
 * The query gives null for a firm that hasn't been checked; NonNullable leaves the shape of an
 * actual report.
 */
type Report = NonNullable<FunctionReturnType<typeof backend.partyHygiene.forOrg>>;
type Doubled = Report["doubledLinks"][number];

type ShelfProps = {
  organizationId: Id<"organizations">;
  onOpenClient: (partyId: string) => void;
  onOpenMatter: (matterId: string) => void;
};

const AFTER_CHECK_MS = 1500;
const NOT_CHECKED = "The check for what needs attention couldn’t start. Try again.";

/** What the nightly look through the firm's directory has found, each with the step that settles it. */
export function NeedsAttention(props: ShelfProps) {
  const { organizationId, onOpenClient, onOpenMatter } = props;
  const report = useQuery(backend.partyHygiene.forOrg, { organizationId });
  const { isChecking, checkNow, busyKey, fix, recheck } = useHygieneFixes(organizationId);
  const [merging, setMerging] = useState<{ partyId: PartyId; name: string }>();
  // Only undefined means loading. null goes on to the drawing below, as “Not checked yet” with the
  // button for a first check.
  if (report === undefined) return <Bones widths={[48, 36]} className="border-t border-line p-4" />;

  const client = (partyId: string, name: string) => (
    <LinkButton onClick={() => onOpenClient(partyId)}>{name}</LinkButton>
  );
  const matter = ({ matterId, matterName }: { matterId: string; matterName: string }) => (
    <LinkButton onClick={() => onOpenMatter(matterId)}>{matterName}</LinkButton>
  );
  // Adds up every count in the report: 2 duplicates, 1 role conflict and 3 clients without a
  // matter, the rest at 0, make 6 open. At 0 the shelves give way to the empty state.
  const open = report ? Object.values(report.counts).reduce((sum, count) => sum + count, 0) : 0;
  return (
    <>
      <div className="flex min-h-11 items-center gap-3 border-t border-line px-4 text-ui text-muted">
        <span role="status" className="min-w-0 flex-1">
          {report ? `${open} open · checked ${CHECKED.format(report.computedAt)}` : "Not checked yet"}
        </span>
        <SecondaryButton size="sm" disabled={isChecking} onClick={checkNow}>
          <SteadyLabel show={isChecking ? "Checking" : "Check now"} labels={["Check now", "Checking"]} />
        </SecondaryButton>
      </div>
      {!report && <EmptyState title="The first check runs tonight." />}
      {report && open === 0 && <EmptyState title="Nothing needs attention." />}
      {report && open > 0 && (
        <>
          <Findings title="Probable duplicates" hint="Same person, two records" count={report.counts.duplicates}>
            {report.duplicates.map(({ key, parties }) => {
              // Merging starts from the last record of the group. A group without records gives
              // undefined, and then there is no button.
              const last = parties.at(-1);
              return (
                <Finding
                  key={key}
                  stamp="duplicate"
                  tone="gold"
                  action={last && <LineButton onClick={() => setMerging(last)}>Merge</LineButton>}
                >
                  {joined(parties, " · ", (party) => [party.partyId, client(party.partyId, party.name)])}
                </Finding>
              );
            })}
          </Findings>
          <Findings
            title="Role conflicts"
            hint="Client on one matter, adverse on another"
            count={report.counts.roleConflicts}
          >
            {report.roleConflicts.map(({ partyId, name, clientOn, adverseOn, adverseAs }) => (
              <Finding
                key={`${partyId} ${adverseAs?.partyId}`}
                stamp="role conflict"
                tone="red"
                action={<LineButton onClick={() => onOpenClient(partyId)}>Review roles</LineButton>}
              >
                <strong>{client(partyId, name)}</strong>
                <span className="block text-small text-muted">
                  {clientOn.length === 0 ? "client of the firm" : "client on "}
                  {joined(clientOn, ", ", (place) => [place.matterId, matter(place)])}
                  {" · "}
                  {adverseAs && <>on another record, {client(adverseAs.partyId, adverseAs.name)}, </>}
                  {joined(adverseOn, ", ", (place) => [
                    `${place.matterId} ${place.role}`,
                    <>
                      {place.role.replaceAll("_", " ")} on {matter(place)}
                    </>,
                  ])}
                </span>
              </Finding>
            ))}
          </Findings>
          <Findings title="Doubled links" hint="One party listed twice on a matter" count={report.counts.doubledLinks}>
            {report.doubledLinks.map((doubled) => {
              const isBusy = busyKey === keyOf(doubled);
              return (
                <Finding
                  key={keyOf(doubled)}
                  stamp="doubled"
                  action={
                    <LineButton disabled={isBusy} onClick={() => fix(doubled)}>
                      <SteadyLabel show={isBusy ? "Fixing" : "Fix"} labels={["Fix", "Fixing"]} />
                    </LineButton>
                  }
                >
                  <strong>{client(doubled.partyId, doubled.name)}</strong> · {doubled.rows} rows on {matter(doubled)}
                </Finding>
              );
            })}
          </Findings>
          <Findings
            title="Clients with no matter"
            hint="Marked a client, but on no matter as one"
            count={report.counts.noEngagement}
          >
            {report.noEngagement.map(({ partyId, name }) => (
              <Finding
                key={partyId}
                stamp="no matter"
                action={<LineButton onClick={() => onOpenClient(partyId)}>Open</LineButton>}
              >
                <strong>{client(partyId, name)}</strong>
              </Finding>
            ))}
          </Findings>
        </>
      )}
      {merging && (
        <MergeClientModal
          organizationId={organizationId}
          selfId={merging.partyId}
          selfName={merging.name}
          onClose={() => setMerging(undefined)}
          onMerged={(keptId) => {
            // Not awaited, so the step to the client doesn't wait for the new report; recheck
            // catches its own failure.
            void recheck();
            onOpenClient(keptId);
          }}
        />
      )}
    </>
  );
}

/**
 * With undefined as locale, the reader's own settings decide on the order of the parts and on a 12
 * or 24 hour clock.
 */
const CHECKED = new Intl.DateTimeFormat(undefined, {
  month: "short",
  day: "numeric",
  hour: "numeric",
  minute: "2-digit",
});

/**
 * A party can be doubled on several matters and a matter can have several doubled parties, so only
 * both ids together tell one row from another.
 */
const keyOf = ({ matterId, partyId }: Doubled) => `${matterId}:${partyId}`;

/**
 * Carries the two mutations and what is under way. recheck only asks for a new report, checkNow
 * adds the lock on its button, and fix removes a doubled link first.
 */
function useHygieneFixes(organizationId: Id<"organizations">) {
  const recompute = useMutation(backend.partyHygiene.recomputeNow);
  const dedupe = useMutation(backend.matterParties.dedupeOne);
  const [isChecking, setIsChecking] = useState(false);
  const [busyKey, setBusyKey] = useState<string>();
  // The failure is caught inside, so checkNow goes on to its timer and the button opens again even
  // when the request failed.
  const recheck = () =>
    recompute({ organizationId }).catch(tellFailure("party-hygiene-recompute", { organizationId }, NOT_CHECKED));
  const checkNow = async () => {
    setIsChecking(true);
    await recheck();
    // The report comes by itself a moment later; until then another press would only ask twice.
    setTimeout(() => setIsChecking(false), AFTER_CHECK_MS);
  };
  const fix = async (doubled: Doubled) => {
    const { matterId, partyId } = doubled;
    setBusyKey(keyOf(doubled));
    try {
      // The order matters: a report computed before the link is removed would list it again. If
      // the removal fails, the recompute is left out.
      await dedupe({ matterId, partyId });
      // recompute rather than recheck, so a failure lands in the same catch as that of the
      // removal.
      await recompute({ organizationId });
    } catch (error) {
      tellFailure("party-hygiene-dedupe", { matterId, partyId })(error);
    }
    // Comes after the catch, so the row is unlocked after a failure as well and the fix can be
    // tried again.
    setBusyKey(undefined);
  };
  return { isChecking, checkNow, busyKey, fix, recheck };
}

/**
 * A count of 0 makes the whole expression false, which React draws as nothing; the shelf's title
 * goes with it.
 */
const Findings = (props: { title: string; hint: string; count: number; children: ReactNode }) =>
  props.count > 0 && (
    <section aria-label={props.title}>
      <ListBand label={`${props.title} · ${props.count}`}>{props.hint}</ListBand>
      {props.children}
    </section>
  );

const Finding = (props: { stamp: string; tone?: StampTone; action: ReactNode; children: ReactNode }) => (
  <ListRow>
    <span className="w-25 flex-none">
      <Stamp tone={props.tone}>{props.stamp}</Stamp>
    </span>
    <div className="min-w-0 flex-1 py-1 text-ui wrap-anywhere">{props.children}</div>
    {props.action}
  </ListRow>
);

const LineButton = (props: { disabled?: boolean; onClick: () => void; children: ReactNode }) => (
  <SecondaryButton size="sm" {...props} />
);

/**
 * Draws items with a separator before each but the first, such as “A · B · C”; a single item gets
 * none. draw returns the key with the node, because parties and matters have different ids, and a
 * matter with two adverse roles needs the role in its key.
 */
function joined<Item>(items: readonly Item[], separator: string, draw: (item: Item) => [key: string, node: ReactNode]) {
  return items.map((item, index) => {
    const [key, node] = draw(item);
    return (
      <Fragment key={key}>
        {index > 0 && separator}
        {node}
      </Fragment>
    );
  });
}
