/** Who works in the firm, who is invited, and which of Tolvo's staff can see it. */
import { useState } from "react";
import { GroupHead, Page, Paper, Rows, SecondaryButton } from "../../kit";
import { useActiveFirm, useSay } from "../../platform/firm";
import { useCrumbs } from "../../platform/top-bar-slots";
import { OnlySomeMatters } from "../../platform/whole-firm";
import { NoFirmYet } from "../no-firm-yet";
import { InviteModal } from "./invite-modal";
import { JoinRequests } from "./join-requests";
import { MemberRow } from "./member-row";
import { PendingInvitesCard } from "./pending-invites";
import { SupportAccessBanner } from "./support-access";
import { useTeam } from "./use-team";

/**
 * Settles which of four views fits the active firm: nothing, an invitation to join or create one,
 * the view for someone who sees only some matters, or the roster.
 */
export function TeamPage() {
  const say = useSay();
  const { firm, canManage } = useActiveFirm();
  // Stands above the returns below, as a hook must, and so the crumb is set whichever view
  // follows.
  useCrumbs([{ label: "Team" }]);
  // Undefined is kept apart from the other empty values, which mean that there is no firm. Were
  // both treated alike, the join or create page could appear before the firm is known.
  if (firm === undefined) return null;
  if (!firm) {
    return (
      <Page eyebrow={say("Firm")} title="Team" facts={say("Join or create a firm to see your team here.")}>
        <NoFirmYet />
      </Page>
    );
  }
  // Returns before PeopleTab is mounted, so none of the roster's queries are started from here for
  // such a viewer.
  if (firm.onlySomeMatters) return <OnlySomeMatters firm={firm} />;
  return (
    <Page
      eyebrow={say`Firm · ${firm.name}`}
      title="Team"
      facts={say("Who works here, who is invited, and who at Tolvo can see your firm.")}
    >
      <PeopleTab key={firm._id} organizationId={firm._id} canManage={canManage} />
    </Page>
  );
}

/**
 * The caller keys this by the firm's id: switching firms mounts it anew, and neither an open row
 * nor an open invite dialog carries over to the next firm.
 */
function PeopleTab({
  organizationId,
  canManage,
}: {
  organizationId: Parameters<typeof useTeam>[0];
  canManage: boolean;
}) {
  const say = useSay();
  const { people, hasStaff, viewer, invites } = useTeam(organizationId, canManage);
  // The userId of the one open row. Opening another row moves it, and choosing the same row again
  // clears it. Without canManage the rows get no onOpen, so it stays unset.
  const [openId, setOpenId] = useState<string>();
  const [isInviting, setIsInviting] = useState(false);
  // Tests for a list that has not arrived, not for an empty one: an empty array is truthy, passes
  // here and reaches the text below, where hasStaff picks the wording.
  if (!people) return <div role="status" aria-label="Loading" className="h-72 animate-wait rounded-card bg-sunken" />;
  return (
    <div className="grid gap-6 pt-1">
      {canManage && <JoinRequests organizationId={organizationId} />}
      <section className="grid gap-2.5">
        <GroupHead label="People" count={people.length}>
          {canManage && (
            <SecondaryButton size="sm" onClick={() => setIsInviting(true)}>
              + Invite
            </SecondaryButton>
          )}
        </GroupHead>
        <Paper>
          <Rows label="People">
            {people.map((member) => (
              <MemberRow
                key={member.userId}
                organizationId={organizationId}
                member={member}
                viewer={viewer}
                isOpen={openId === member.userId}
                onOpen={canManage ? () => setOpenId(openId === member.userId ? undefined : member.userId) : undefined}
              />
            ))}
          </Rows>
          {people.length === 0 && (
            <p className="px-4 py-3 text-muted">
              {hasStaff
                ? say(
                    "Only Tolvo staff are on this firm right now. Staff never appear on a firm's roster; the people you invite will.",
                  )
                : "No one here yet. Invite a teammate below and they will appear here."}
            </p>
          )}
        </Paper>
      </section>
      {canManage && <PendingInvitesCard invites={invites} />}
      {canManage && <SupportAccessBanner organizationId={organizationId} />}
      {isInviting && <InviteModal organizationId={organizationId} onClose={() => setIsInviting(false)} />}
    </div>
  );
}
