import { EmptyState, Icon, type IconName, SecondaryButton } from "../../kit";
import { usePlatform } from "../platform";
import { useCrumbs } from "../shell/top-bar-slots";
import type { ComingPage } from "./coming-pages";

/** The place of a page that this version does not have, and the way on from it. */
export function ComingScreen({ title, parent, ...rest }: ComingPage) {
  useCrumbs(parent ? [parent, { label: title }] : [{ label: title }]);
  return (
    <div className="mx-auto grid max-w-page content-start gap-4 px-6 pt-1 pb-12">
      <h1 className="text-title font-semibold tracking-[-0.012em]">{title}</h1>
      <NotHereYet title={title} {...rest} />
    </div>
  );
}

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
