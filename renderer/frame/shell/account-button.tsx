/** The user's account menu: settings, and signing out, which first says what it would end. */
import { useState } from "react";
import { useNavigate } from "react-router";
import { ConfirmModal, Icon, MenuSurface, RowMenuItem } from "../../kit";
import { Avatar } from "../../platform/avatar";
import { useAuth } from "../../platform/session/auth";
import { signOutLosses } from "../../platform/session/sign-out-losses";
import { useUser } from "../../platform/session/user";

/**
 * Opens the account menu above the button. In the folded sidebar the name only turns transparent
 * and stays in the layout; the button's title still gives it.
 */
export function AccountButton({ min }: { min: boolean }) {
  const { user } = useUser();
  const { signOut } = useAuth();
  const navigate = useNavigate();
  const [isOpen, setIsOpen] = useState(false);
  // The list also decides whether the confirmation is open: it shows while there is something to
  // lose, and closing it empties the list. Confirming calls signOut directly, without looking for
  // losses again.
  const [losses, setLosses] = useState<string[]>([]);
  // An empty name while the user is missing leads to the title “Account” and to the dot in place
  // of initials.
  const name = user?.name ?? "";
  return (
    <div className="relative border-t border-line pt-1.5">
      <button
        type="button"
        title={name || "Account"}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        className={`flex w-full items-center gap-2 overflow-hidden rounded-control py-1.5 text-left whitespace-nowrap hover:bg-ink/5 ${min ? "px-1.5" : "px-2"}`}
      >
        <Avatar
          size="md"
          name={name}
          initials={accountInitials(name)}
          picture={user?.picture}
          pictureKey={user?.pictureKey}
        />
        <span className={`min-w-0 flex-1 transition-opacity duration-(--fast) ${min ? "opacity-0" : ""}`}>
          <span dir="auto" className="block truncate text-left font-medium">
            {name}
          </span>
          {user?.email !== name && <span className="block truncate text-small text-muted">{user?.email}</span>}
        </span>
      </button>
      {isOpen && (
        <MenuSurface aria-label="Account menu" onClose={() => setIsOpen(false)} side="above">
          <RowMenuItem
            icon={<Icon name="settings" className="icon-sm" />}
            label="Settings"
            onClick={() => {
              // Going to the settings leaves this button mounted, so the menu has to be closed by
              // hand.
              setIsOpen(false);
              navigate("/settings");
            }}
          />
          <RowMenuItem
            icon={<Icon name="logout" className="icon-sm" />}
            label="Sign out"
            onClick={async () => {
              // Closed before the wait, so that the menu does not stay open while the losses are
              // gathered.
              setIsOpen(false);
              // Signing out waits for this answer: an empty list signs out straight away, anything
              // else is first put to the user.
              const found = await signOutLosses();
              if (found.length > 0) setLosses(found);
              else await signOut();
            }}
          />
        </MenuSurface>
      )}
      <ConfirmModal
        open={losses.length > 0}
        tone="danger"
        title="Sign out of Tolvo?"
        body={losses}
        confirmLabel="Sign out anyway"
        cancelLabel="Stay signed in"
        busyLabel="Signing out…"
        onConfirm={signOut}
        onClose={() => setLosses([])}
      />
    </div>
  );
}

/**
 * Gives at most two capitals, taken from the first two words and not from the first and last.
 */
function accountInitials(name: string): string {
  // Spreading a word splits it by code points, so a letter outside the basic plane is not cut in
  // half. An empty part, from a double space, adds nothing: “ann  bea cole” gives a, b and c, and
  // then “AB”.
  const letters = name.split(" ").flatMap((part) => [...part][0] ?? []);
  // An empty name leaves no letters, and the dot keeps the avatar from being blank.
  return letters.slice(0, 2).join("").toUpperCase() || "·";
}
