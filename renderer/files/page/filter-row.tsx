/*
 * Draws one row of chips and buttons over the filter state that the case file view holds. A set
 * and a designation are chosen independently, so both can narrow the list at once, and pressing a
 * chosen chip again releases it. The row keeps no state of its own: each press writes to the view,
 * and the new selection comes back through the props. Renaming, deleting and organizing are only
 * passed on to callbacks, so the caller has to open what belongs to them.
 */
import { FilterChip, OneLine, PlainButton } from "../../kit";
import type { CaseFileView } from "./use-case-file";

/**
 * The ids are handed to `setDesignation` as they are, and `as const` keeps them literal for that.
 * "all" is missing here because its chip also has to clear the set.
 */
const DESIGNATIONS = [
  { id: "evidence", label: "Evidence", tone: "emerald" },
  { id: "not_usable", label: "Not usable" },
  { id: "unreviewed", label: "Unreviewed" },
] as const;

/**
 * Narrows the case file to a set, or to evidence, unusable or unreviewed documents; shown once there is something to
 * choose.
 */
export function FilterRow(props: {
  file: CaseFileView;
  /** Whether sets can be changed, beside looking at them. */
  canWrite: boolean;
  onRename: () => void;
  onDelete: () => void;
  onOrganize: () => void;
}) {
  const { file, canWrite } = props;
  const { sets, activeSet, designation } = file;
  // Without the right to write, the folders count as none, which hides the organize button and
  // keeps it from being the sole reason to show the row.
  const foldersToMap = canWrite ? file.foldersToMap : [];
  // `isDesignated` looks at all rows and not at the filtered ones, so the row doesn't vanish when
  // the chosen filter matches nothing.
  if (sets.length === 0 && !file.isDesignated && foldersToMap.length === 0) return null;
  // Both filters have to be released, or the "All" chip would not become active.
  const showAll = () => {
    file.setActiveSetId(undefined);
    file.setDesignation("all");
  };
  return (
    <nav aria-label="Filter documents">
      <OneLine className="-m-1 items-center gap-1 p-1">
        <FilterChip label="All" active={!activeSet && designation === "all"} onClick={showAll} />
        {sets.length > 0 && (
          <OneLine
            current={activeSet?.id}
            className="-m-1 min-w-28 flex-initial! gap-1 p-1 group-data-beside/page:max-w-1/2 group-data-beside/page:flex-none!"
          >
            {sets.map(({ id, name, count }) => (
              <FilterChip
                key={id}
                label={`${name} (${count})`}
                active={activeSet?.id === id}
                onClick={() => file.setActiveSetId(activeSet?.id === id ? undefined : id)}
              />
            ))}
          </OneLine>
        )}
        {canWrite && activeSet && (
          <>
            <PlainButton size="sm" title="Rename this set" onClick={props.onRename}>
              Rename
            </PlainButton>
            <PlainButton
              size="sm"
              title="Delete this set — documents stay, only the grouping is removed"
              onClick={props.onDelete}
            >
              Delete set
            </PlainButton>
          </>
        )}
        <Divider />
        {DESIGNATIONS.map(({ id, ...chip }) => (
          <FilterChip
            key={id}
            {...chip}
            active={designation === id}
            onClick={() => file.setDesignation(designation === id ? "all" : id)}
          />
        ))}
        {foldersToMap.length > 0 && (
          <>
            <Divider />
            <PlainButton
              size="sm"
              look="soft"
              title="Your uploads arrived with folder structure — turn folders into document sets"
              onClick={props.onOrganize}
            >
              Organize from folders ({foldersToMap.length})
            </PlainButton>
          </>
        )}
      </OneLine>
    </nav>
  );
}

const Divider = () => (
  <span aria-hidden="true" className="mx-2 h-5 w-px bg-line-strong group-data-beside/page:mx-0.5" />
);
