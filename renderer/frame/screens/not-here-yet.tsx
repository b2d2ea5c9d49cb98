/*
 * Stands in for a page that is not available yet and leads back to the matters. ComingScreen adds
 * the crumbs and the page frame around NotHereYet, which can also be placed on its own.
 */
import { EmptyState, Icon, type IconName, Page, SecondaryButton } from "../../kit";
import { usePlatform } from "../platform";
import { useCrumbs } from "../shell/top-bar-slots";
import type { ComingPage } from "./coming-pages";

/** The place of a page that this version does not have, and the way on from it. */
export function ComingScreen({ title, parent, ...rest }: ComingPage) {
  // The parent, where there is one, comes first in the crumbs.
  useCrumbs(parent ? [parent, { label: title }] : [{ label: title }]);
  return (
    <Page title={title}>
      <NotHereYet title={title} {...rest} />
    </Page>
  );
}

/**
 * The text in “will” is put straight after “It will show”, so it has to be a phrase that completes
 * that sentence.
 */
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
