import { Page } from "../kit";
import { NotHereYet } from "../platform/not-here-yet";
import { useCrumbs } from "../platform/top-bar-slots";
import type { ComingPage } from "./coming-pages";

/** The place of a page that this version does not have, and the way on from it. */
export function ComingScreen({ title, parent, ...rest }: ComingPage) {
  useCrumbs(parent ? [parent, { label: title }] : [{ label: title }]);
  return (
    <Page title={title}>
      <NotHereYet title={title} {...rest} />
    </Page>
  );
}
