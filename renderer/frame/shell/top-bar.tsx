/*
 * Draws the strip above a screen from what `useTopBar` hands over. A `chrome` takes the place of
 * the whole header; otherwise the crumbs become a trail of links beside the ask and talk buttons,
 * and a click on one goes through the router's `navigate`.
 */
import { Fragment } from "react";
import { useNavigate } from "react-router";
import { CrumbChevron } from "../../kit";
import { AskTolvoButton } from "../../platform/ask-button";
import { useTopBar } from "../../platform/top-bar-slots";
import { HeaderAsk } from "../../voice/panel/header-ask";
import { TalkToTolvoButton } from "../../voice/panel/talk-buttons";

/** Where the user is, and the way to ask; a screen can put a bar of its own in its place. */
export function TopBar() {
  const { crumbs, chrome } = useTopBar();
  const navigate = useNavigate();
  // Stands after both hooks, because React needs the same hooks on every render, also when a
  // screen puts its own bar in or takes it away.
  if (chrome) return chrome;
  return (
    <header className="flex h-14 flex-none items-center gap-3 pr-5 pl-6">
      {crumbs.length > 1 && (
        <nav aria-label="Breadcrumb" className="flex min-w-0 items-center gap-2 text-ui">
          {crumbs.map(({ label, to }, place) => {
            // The last crumb stays plain text even with a `to`: of three crumbs, places 0 and 1
            // can be buttons and place 2 is marked as the current page.
            const isLast = place === crumbs.length - 1;
            return (
              <Fragment key={label}>
                {place > 0 && <CrumbChevron />}
                {to && !isLast ? (
                  <button type="button" onClick={() => navigate(to)} className="truncate text-muted hover:text-ink">
                    {label}
                  </button>
                ) : (
                  <span aria-current={isLast ? "page" : undefined} className="truncate font-medium">
                    {label}
                  </span>
                )}
              </Fragment>
            );
          })}
        </nav>
      )}
      <HeaderAsk />
      <span className="-ml-3 flex-1" />
      <AskTolvoButton />
      <TalkToTolvoButton />
    </header>
  );
}
