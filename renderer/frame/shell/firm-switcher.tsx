/** Shows which firm the user works in, and switches to another of theirs. */
import { useState } from "react";
import { useNavigate } from "react-router";
import { Icon, MenuSurface, RowMenuItem, tellFailure } from "../../kit";
import { useSay } from "../../platform/firm";
import { leaveThen } from "../../platform/leave-guard";
import { useEnterFirm, useUser } from "../../platform/session/user";
import { START_PATH } from "../pages";

/**
 * The button carries the active organization's name, and the menu under it lists the firms. A pick
 * goes from choose through leaveThen to changeTo, so the switch starts only from the callback
 * handed to leaveThen, with the menu already told to close.
 */
export function FirmSwitcher({ min }: { min: boolean }) {
  const say = useSay();
  const { activeOrg, orgs = [] } = useUser();
  // Folding disables the button but would not reset this. AppSidebar puts min into the key of this
  // component, so it mounts anew, with the menu closed, whenever the sidebar folds or opens.
  const [isOpen, setIsOpen] = useState(false);
  const switchTo = useEnterFirm();
  const navigate = useNavigate();
  // Stands below the hooks, because React needs the same hooks to run on each render, also while
  // no active organization is known.
  if (!activeOrg?.name) return null;
  // In personal workspace P with one firm A this gives [A]; A is not P, so switching is offered.
  // Once in A, no other id is left and the button is disabled.
  const firms = orgs.filter((organization) => !organization.isPersonal);
  // Somebody in their own workspace has a way into their only firm, too.
  const canSwitch = firms.some((firm) => firm._id !== activeOrg._id);
  const choose = (organizationId: (typeof firms)[number]["_id"]) => {
    setIsOpen(false);
    if (organizationId !== activeOrg._id) leaveThen(() => changeTo(organizationId));
  };
  const changeTo = async (organizationId: (typeof firms)[number]["_id"]) => {
    try {
      await switchTo({ organizationId });
      // Reached only after the switch has resolved; if it rejects, the user stays on the page
      // where they were.
      navigate(START_PATH);
    } catch (error) {
      tellFailure("firm-switcher", { organizationId })(error);
    }
  };
  const label = canSwitch ? say`Working in ${activeOrg.name} — click to switch firm` : activeOrg.name;
  return (
    <div className="relative mb-2 flex-none">
      <button
        type="button"
        title={label}
        aria-label={label}
        aria-haspopup={canSwitch ? "menu" : undefined}
        aria-expanded={canSwitch ? isOpen : undefined}
        disabled={!canSwitch || min}
        onClick={() => setIsOpen(!isOpen)}
        className="flex h-9 w-full items-center gap-2 rounded-control px-2 text-left text-ui font-medium text-soft not-disabled:hover:bg-ink/5"
      >
        <span
          dir="auto"
          className={`min-w-0 flex-1 truncate text-left transition-opacity duration-(--fast) ${min ? "opacity-0" : ""}`}
        >
          {activeOrg.name}
        </span>
        {canSwitch && !min && <Icon name="chevUpDown" className="icon-sm" />}
      </button>
      {isOpen && (
        <MenuSurface aria-label={say("Switch firm")} onClose={() => setIsOpen(false)} isAsWide>
          <p className="px-2.5 pt-1.5 pb-1 text-small text-muted">{say("Working Firm")}</p>
          {firms.map((firm) => (
            <RowMenuItem
              key={firm._id}
              onClick={() => choose(firm._id)}
              label={
                <>
                  <span dir="auto" className="min-w-0 flex-1 truncate text-left">
                    {firm.name}
                    {firm.supportAccess && " · support"}
                  </span>
                  {firm._id === activeOrg._id && <Icon name="check" className="icon-sm" />}
                </>
              }
            />
          ))}
        </MenuSurface>
      )}
    </div>
  );
}
