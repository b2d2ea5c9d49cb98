/*
 * Draws a card for an area without a page yet: the caller gives its title, its icon and the end of
 * the sentence "It will show …", and the button goes to the list of matters.
 */
import { EmptyState, Icon, type IconName, SecondaryButton } from "../kit";
import { usePlatform } from "./platform";

/** Says what will stand here, and leads on. */
export function NotHereYet({ title, icon, will }: { title: string; icon: IconName; will: string }) {
  const { navigate } = usePlatform();
  return (
    <section className="rounded-card border border-line bg-surface py-10">
      <EmptyState icon={<Icon name={icon} />} title={`${title} isn’t in this version yet`} sub={`It will show ${will}`}>
        <SecondaryButton onClick={() => navigate("/matters")}>Open your matters</SecondaryButton>
      </EmptyState>
    </section>
  );
}
