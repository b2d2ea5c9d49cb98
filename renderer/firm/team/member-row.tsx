/*
 * Draws one member as a row with the role control and, where the row can be opened, a panel with
 * the member's settings below it. The parent holds the open state and passes it in with `onOpen`;
 * nothing is stored here. The same member and viewer go down to each control that needs them, so
 * what is shown follows from those two.
 */
import { ChevronDown } from "lucide-react";
import type { Id } from "../../../backend/_generated/dataModel";
import { Collapse } from "../../kit";
import { PersonRow } from "../../platform/person-row";
import { AiCapControl } from "./ai-cap-control";
import { OfficeControl } from "./office-control";
import { RoleControl } from "./role-control";
import { canSuspend, displayName, type FirmMember, type Viewer } from "./role-rules";
import { SuspendMemberAction } from "./suspend-member";

type PersonProps = { organizationId: Id<"organizations">; member: FirmMember; viewer: Viewer };

/** Somebody of the firm; whoever may manage the firm unfolds what can be set for them. */
export function MemberRow(props: PersonProps & { isOpen: boolean; onOpen: (() => void) | undefined }) {
  // A missing `onOpen` is what makes the row fixed: chevron and panel are both left out, whatever
  // `isOpen` says.
  const { member, viewer, isOpen, onOpen } = props;
  // The email is passed as a fact only when the member has a name.
  return (
    <>
      <PersonRow
        name={displayName(member)}
        picture={member.picture}
        pictureKey={member.pictureKey}
        about={member.userId === viewer.userId && "you"}
        facts={member.name && member.email}
        onOpen={onOpen}
        isOpen={onOpen && isOpen}
      >
        <RoleControl organizationId={props.organizationId} member={member} viewer={viewer} />
        {onOpen && (
          <ChevronDown
            aria-hidden="true"
            className={`icon icon-sm text-muted transition-transform duration-450 ease-out ${isOpen ? "rotate-180" : ""}`}
          />
        )}
      </PersonRow>
      {onOpen && (
        <Collapse open={isOpen}>
          <PersonPanel organizationId={props.organizationId} member={member} viewer={viewer} />
        </Collapse>
      )}
    </>
  );
}

/**
 * The parts are restricted in different ways. The limit turns into plain text without `canManage`,
 * suspending appears only if `canSuspend` agrees, and the office choice hides itself when the firm
 * has fewer than two.
 */
function PersonPanel({ organizationId, member, viewer }: PersonProps) {
  return (
    <div className="grid gap-3 border-t border-line bg-canvas py-3 pr-4 pl-16">
      <div className="flex min-h-8 flex-wrap items-center justify-between gap-x-4 gap-y-1">
        <h3 className="font-medium">Deep-analysis limit (optional)</h3>
        <AiCapControl organizationId={organizationId} member={member} canManage={viewer.canManage} />
      </div>
      <OfficeControl organizationId={organizationId} member={member} />
      {canSuspend(viewer, member) && <SuspendMemberAction organizationId={organizationId} member={member} />}
    </div>
  );
}
