/** Which of the matter's generated papers the firm does not have, and why. */
import { type ReactNode, useState, useSyncExternalStore } from "react";
import { LinkButton, Notice } from "../../kit";
import { usePlatform } from "../../platform/platform";
import type { WorkProductSyncFailure } from "../../platform/sync-failures";

/**
 * Splits the failures of one matter by their reason. The first two groups don't exclude each
 * other: a paper that is both broken and empty stands in both, but never among the unsent, which
 * alone offer a retry.
 */
export function SyncFailureStrip({ matterId }: { matterId: string }) {
  const { subscribe, getFailures, retry } = usePlatform().workProductSync;
  // React compares the snapshots by identity, so getFailures has to return the same array until
  // something changes; a new one at each call would render without end.
  const failures = useSyncExternalStore(subscribe, () => getFailures(matterId));
  // Holds the paths whose retry is under way, as several papers can be tried at the same time.
  const [retrying, setRetrying] = useState<ReadonlySet<string>>(new Set());
  const broken = failures.filter((failure) => failure.brokenRender);
  const empty = failures.filter((failure) => failure.emptyBody);
  const unsent = failures.filter((failure) => !failure.brokenRender && !failure.emptyBody);
  // Both updates start from the latest set, not from the one of this render, so overlapping
  // retries don't undo each other's marks. They build a new Set, because React skips an update
  // that returns the same object.
  const tryAgain = async (path: string) => {
    setRetrying((paths) => new Set([...paths, path]));
    await retry(matterId, path);
    setRetrying((paths) => new Set([...paths].filter((other) => other !== path)));
  };
  return (
    <>
      <Papers
        heading={notSaved("a broken document", "broken documents", broken.length)}
        failures={broken}
        describe={({ fileName, message }) => `${fileName} — ${message}`}
      />
      <Papers
        heading={notSaved("an empty document", "empty documents", empty.length)}
        failures={empty}
        describe={({ fileName, message }) => <span data-tip={message}>{fileName}</span>}
      />
      <Papers
        heading={notUploaded(unsent.length)}
        failures={unsent}
        describe={({ fileName, relativePath, message }) => (
          <span className="flex flex-wrap gap-x-3">
            <span data-tip={message}>{fileName}</span>
            {retrying.has(relativePath) ? (
              <span className="text-muted">Retrying…</span>
            ) : (
              <LinkButton onClick={() => void tryAgain(relativePath)}>Retry upload</LinkButton>
            )}
          </span>
        )}
      />
    </>
  );
}

/**
 * The path serves as the key of a row, so it must occur only once within a group.
 */
function Papers(props: {
  heading: string;
  failures: readonly WorkProductSyncFailure[];
  describe: (failure: WorkProductSyncFailure) => ReactNode;
}) {
  // Without this an empty group would still show its notice, with a heading for a count of 0.
  if (props.failures.length === 0) return null;
  return (
    <Notice tone="warn">
      {props.heading}
      <ul className="mt-1 max-h-40 overflow-y-auto">
        {props.failures.map((failure) => (
          <li key={failure.relativePath}>{props.describe(failure)}</li>
        ))}
      </ul>
    </Notice>
  );
}

/**
 * The singular brings its own article, the plural gets the number: 3 gives "Tolvo produced 3
 * broken documents, so they were not saved".
 */
const notSaved = (one: string, several: string, count: number) =>
  count === 1
    ? `Tolvo produced ${one}, so it was not saved — the previous version stays current. Ask Tolvo to rebuild it.`
    : `Tolvo produced ${count} ${several}, so they were not saved — the previous version stays current. Ask Tolvo to rebuild them.`;

const notUploaded = (count: number) =>
  count === 1
    ? "1 generated file couldn't upload to the matter — your team can't see it yet. The file is safe on this computer."
    : `${count} generated files couldn't upload to the matter — your team can't see them yet. The files are safe on this computer.`;
