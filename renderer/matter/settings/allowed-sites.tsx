/*
 * Lists the web sites allowed for one matter and lets the user take them off again. The list is
 * loaded once per matter and not fetched again after a removal; removed sites are noted in a
 * second list, and what is visible is the difference between the two.
 */
import { useEffect, useState } from "react";
import { Collapse, errName, GroupHead, Paper, reportCaught, SecondaryButton } from "../../kit";
import { usePlatform } from "../../platform/platform";

/** The sites whose pages the assistant reads for this matter unasked; kept on this computer. */
export function AllowedWebSitesSection({ matterId }: { matterId: string }) {
  const { allowedWebSites } = usePlatform();
  const [sites, setSites] = useState<readonly string[]>([]);
  // Kept apart from sites so that a removed row stays mounted while its Collapse closes.
  const [removed, setRemoved] = useState<readonly string[]>([]);
  // The site whose removal is under way. While it is set, all Remove buttons are disabled, so
  // removals run one at a time.
  const [leaving, setLeaving] = useState<string>();
  const [hasFailed, setHasFailed] = useState(false);
  useEffect(() => {
    // Cleared by the cleanup when the matter changes or the section unmounts, so a late answer
    // cannot put one matter's sites under another.
    let isWanted = true;
    setSites([]);
    setRemoved([]);
    allowedWebSites.list(matterId).then(
      (list) => isWanted && setSites(list),
      (error) => reportCaught("allowed-web-sites-list", errName(error), { matterId }),
    );
    return () => {
      isWanted = false;
    };
  }, [allowedWebSites, matterId]);

  const remove = async (site: string) => {
    setLeaving(site);
    setHasFailed(false);
    try {
      await allowedWebSites.remove(matterId, site);
      // Reached only once the removal has succeeded; after a failure the row stays and the alert
      // appears.
      setRemoved((before) => [...before, site]);
    } catch (error) {
      reportCaught("allowed-web-sites-remove", errName(error), { matterId });
      setHasFailed(true);
    } finally {
      // Runs after success and failure alike, so the buttons come back for another try.
      setLeaving(undefined);
    }
  };
  // Open while at least one site is not removed. With sites a and b, removing a keeps it open and
  // removing b as well closes it. An empty list, also during loading or after a failed load, keeps
  // it closed.
  return (
    <Collapse open={sites.some((site) => !removed.includes(site))}>
      <section aria-label="Web sites Tolvo may read" className="grid gap-2">
        <GroupHead label="Web sites Tolvo may read" />
        <Paper>
          <p className="px-5 py-3 text-ui text-muted">
            You chose Always for this matter for these sites, so Tolvo reads their pages for this matter without asking
            you first. Remove one and Tolvo asks again. This list is yours, on this computer.
          </p>
          {sites.map((site) => (
            <Collapse key={site} open={!removed.includes(site)}>
              <div className="flex min-h-11 items-center gap-4 border-t border-line px-5">
                <span className="min-w-0 flex-1 truncate font-mono text-ui" title={site}>
                  {site}
                </span>
                <SecondaryButton
                  size="xs"
                  aria-label={`Remove ${site}`}
                  disabled={leaving !== undefined}
                  onClick={() => remove(site)}
                >
                  Remove
                </SecondaryButton>
              </div>
            </Collapse>
          ))}
        </Paper>
        {hasFailed && (
          <p role="alert" className="text-small text-danger">
            Couldn't remove that site. Try again.
          </p>
        )}
      </section>
    </Collapse>
  );
}
