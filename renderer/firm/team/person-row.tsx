/*
 * Renders a member as a list item with avatar, name and role, plus a panel of settings that
 * unfolds when the parent allows it. The parent owns the open state: pressing the name calls
 * `onOpen`, and the new `isOpen` turns the chevron and opens the panel. Who is looking decides the
 * rest, from the "you" mark to whether the limit can be edited and the member suspended.
 */
import { ChevronDown } from "lucide-react";
import type { Id } from "../../../backend/_generated/dataModel";
import { Collapse } from "../../kit";
import { Avatar } from "../../platform/avatar";
import { AiCapControl } from "./ai-cap-control";
import { RoleControl } from "./role-control";
import { canSuspend, displayName, type FirmMember, type Viewer } from "./role-rules";
import { SuspendMemberAction } from "./suspend-member";

/**
 * Shared by the row and its panel, so the row can pass all three values on unchanged.
 */
type PersonProps = { organizationId: Id<"organizations">; member: FirmMember; viewer: Viewer };

/**
 * Whether `onOpen` is given decides the markup: with it the name is a button carrying
 * `aria-expanded`, without it a plain span with no hover colour, chevron or panel.
 */
export function PersonRow(props: PersonProps & { isOpen: boolean; onOpen: (() => void) | undefined }) {
  const { member, viewer, isOpen, onOpen } = props;
  // Worked out once, so the avatar, the visible name and the tooltip for a truncated name agree.
  const name = displayName(member);
  // The root is an `li`, so the row belongs directly inside a list. Only the name is the button,
  // which keeps the role control from being nested inside another control.
  return (
    <li className="border-t border-line first:border-t-0">
      <div
        className={`relative flex min-h-[60px] items-center gap-3 px-4 py-2.5 transition-colors duration-(--fast) ${onOpen ? "hover:bg-hover" : ""} ${isOpen ? "bg-hover" : ""}`}
      >
        <Avatar size="md" name={name} picture={member.picture} pictureKey={member.pictureKey} />
        <div className="min-w-0 flex-1">
          <p className="flex items-baseline gap-2">
            {onOpen ? (
              <button
                type="button"
                aria-expanded={isOpen}
                onClick={onOpen}
                title={name}
                className="opens min-w-0 truncate text-left font-medium"
              >
                {name}
              </button>
            ) : (
              <span title={name} className="truncate font-medium">
                {name}
              </span>
            )}
            {member.userId === viewer.userId && <span className="text-small text-muted">you</span>}
          </p>
          {member.name && (
            <p title={member.email} className="truncate text-small text-muted">
              {member.email}
            </p>
          )}
        </div>
        <RoleControl organizationId={props.organizationId} member={member} viewer={viewer} />
        {onOpen && (
          <ChevronDown
            aria-hidden="true"
            className={`icon icon-sm text-muted transition-transform duration-450 ease-out ${isOpen ? "rotate-180" : ""}`}
          />
        )}
      </div>
      {onOpen && (
        <Collapse open={isOpen}>
          <PersonPanel organizationId={props.organizationId} member={member} viewer={viewer} />
        </Collapse>
      )}
    </li>
  );
}

/**
 * The limit is visible to whoever can open the panel, but `canManage` decides whether it can be
 * changed. The suspend action is left out altogether when `canSuspend` says no for this pair of
 * viewer and member.
 */
function PersonPanel({ organizationId, member, viewer }: PersonProps) {
  return (
    <div className="grid gap-3 border-t border-line bg-canvas py-3 pr-4 pl-16">
      <div className="flex min-h-8 flex-wrap items-center justify-between gap-x-4 gap-y-1">
        <h3 className="font-medium">Deep-analysis limit (optional)</h3>
        <AiCapControl organizationId={organizationId} member={member} canManage={viewer.canManage} />
      </div>
      {canSuspend(viewer, member) && <SuspendMemberAction organizationId={organizationId} member={member} />}
    </div>
  );
}
