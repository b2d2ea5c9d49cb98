/*
 * Draws a fixed card that tells the reader who may see billing and offers one way on, a button
 * that navigates to /home. It takes no props and checks no permission, so whoever renders it has
 * to decide that first.
 */
import { PlainButton } from "../../kit";
import { useSay } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";

/** What stands in place of billing for everybody but the firm's owners and admins. */
export function NotPermittedPanel() {
  const say = useSay();
  const { navigate } = usePlatform();
  return (
    <section className="grid justify-items-center gap-1 rounded-card border border-line bg-surface px-6 py-10 text-center">
      <h2 className="font-semibold">{say("Billing is available to firm owners and administrators.")}</h2>
      <p className="max-w-[48ch] text-muted text-balance">
        {say(
          "Usage and billing details are visible to the people who manage your firm’s account. Ask an owner or administrator if you need access.",
        )}
      </p>
      <PlainButton look="soft" className="mt-3" onClick={() => navigate("/home")}>
        Back to dashboard
      </PlainButton>
    </section>
  );
}
