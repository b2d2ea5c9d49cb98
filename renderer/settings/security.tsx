/** Leads to the web site, where sessions are ended and a firm or an account is deleted. */
import { SecondaryButton } from "../kit";
import { useSay } from "../platform/firm";
import { usePlatform } from "../platform/platform";
import { siteName } from "../platform/web";
import { OneSetting } from "./one-setting";

/**
 * Nothing is ended or deleted from here: both settings only open a page through the platform. The
 * wording that mentions a firm goes through say, while the rest is fixed.
 */
export function SecuritySection() {
  const say = useSay();
  const { openWeb } = usePlatform();
  // Both buttons lead to the same address and differ only in their label, so a change of the path
  // moves them together.
  const leave = (label: string) => (
    <SecondaryButton size="sm" onClick={() => openWeb("/settings?section=security")}>
      {label}
    </SecondaryButton>
  );
  return (
    <>
      <OneSetting title="Security" about="Sessions" action={leave("Manage sessions ↗")}>
        See every device where you’re signed in — and sign any of them out — on {siteName()}.
      </OneSetting>
      <OneSetting title="Delete" about={say("Firm or account")} action={leave("Delete… ↗")}>
        {say("Permanently delete a firm you own, or your own account, on ")}
        {siteName()}. You don’t need to ask us.
      </OneSetting>
    </>
  );
}
