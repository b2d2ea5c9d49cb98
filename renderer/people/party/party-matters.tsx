/** On which matters a party stands, and in which role. */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { Bones, Stamp } from "../../kit";
import { useSay } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import { partyRoleLabel } from "../party-roles";

/**
 * Lists the matters by the id of the party's place and not of the matter, so that somebody who
 * stands on one matter in two roles gets two lines with distinct keys. `onFollow` lets the
 * surrounding modal leave when a link is followed.
 */
export function PartyMatters({ partyId, onFollow }: { partyId: Id<"parties">; onFollow: () => void }) {
  const say = useSay();
  // Undefined while it loads, which shows the placeholder; an empty list is an answer, and gets a
  // sentence of its own.
  const matters = useQuery(backend.parties.listMatters, { partyId });
  return (
    <section className="grid grid-cols-[minmax(0,1fr)] gap-1">
      <h3 className="text-ui font-semibold">Matters</h3>
      {!matters ? (
        <Bones widths={[50]} className="py-2" />
      ) : matters.length === 0 ? (
        <p className="text-muted">Not attached to any matters yet.</p>
      ) : (
        <ul>
          {matters.map(({ matterPartyId, matterId, matterName, role }) => (
            <li key={matterPartyId} className="border-t border-line first:border-t-0">
              <MatterLine
                href={matterId && `/matters/${matterId}`}
                onFollow={onFollow}
                name={matterName}
                role={say(partyRoleLabel(role))}
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

/** A matter that is closed to the user has no address here. */
function MatterLine(props: { href: string | undefined; onFollow: () => void; name: string; role: string }) {
  // The link comes from the platform that the app runs on, so this component doesn't depend on one
  // router.
  const { Link } = usePlatform();
  const line = (
    <>
      <span dir="auto" className="min-w-0 flex-1 truncate text-left" title={props.name}>
        {props.name}
      </span>
      <Stamp tone="plain">{props.role}</Stamp>
    </>
  );
  // Without a `matterId` the caller passes no address. The name and role still show, but muted and
  // with nothing to click.
  if (!props.href) return <div className="flex min-h-9 items-center gap-3 text-muted">{line}</div>;
  return (
    <Link
      href={props.href}
      onClick={props.onFollow}
      className="flex min-h-9 items-center gap-3 no-underline hover:underline"
    >
      {line}
    </Link>
  );
}
