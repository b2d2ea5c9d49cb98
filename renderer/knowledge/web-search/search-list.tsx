/** The matter's web searches, with how many pages each has found, how many were filed and how many wait for review. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { formatDate, GroupHead, ListRow, Paper, RowName, Rows, Stamp, Waits } from "../../kit";
import { type Investigation, statusStamp } from "./web-search-words";

/**
 * Taken from the backend query's return type, so a change there shows up here as a type error.
 */
type Counts = FunctionReturnType<typeof backend.investigations.countsForMatter>["bySearch"];
const COLUMNS = "grid grid-cols-[minmax(0,1fr)_88px] @3xl:grid-cols-[minmax(0,1fr)_240px_88px_100px]";

type SearchListProps = { rows: readonly Investigation[]; counts?: Counts; onOpen: (id: string) => void };

export const SearchList = ({ rows, counts, onOpen }: SearchListProps) => (
  <section className="grid grid-cols-[minmax(0,1fr)] gap-2">
    <GroupHead label="Searches" />
    <Paper>
      <Rows label="Searches">
        {rows.map(({ id, title, goal, status, createdAt }) => {
          // A search without an entry counts as zeros. With 12 results, 3 accepted and 4 waiting
          // the row reads "12 found · 3 filed · 4 to review"; until counts load, that cell stays
          // blank instead of claiming 0 found.
          const { results = 0, accepted = 0, waiting = 0, hasFailed } = counts?.[id] ?? {};
          const { label, tone } = statusStamp(status, hasFailed);
          // The number to review is written twice, beside the counts on a wide page and under the
          // stamp on a narrow one, with one of them hidden at a time.
          return (
            <ListRow key={id} lines={2} className={COLUMNS}>
              <RowName name={title} facts={goal} onOpen={() => onOpen(id)} />
              <span className="hidden text-right text-small text-muted @3xl:block">
                {counts && `${results} found · ${accepted} filed`}
                {waiting > 0 && <Waits> · {waiting} to review</Waits>}
              </span>
              <span className="grid justify-items-start gap-1">
                <Stamp tone={tone}>{label}</Stamp>
                {waiting > 0 && (
                  <span className="text-small @3xl:hidden">
                    <Waits>{waiting} to review</Waits>
                  </span>
                )}
              </span>
              <span className="hidden text-right text-small text-muted @3xl:block">
                {formatDate(createdAt, { year: true })}
              </span>
            </ListRow>
          );
        })}
      </Rows>
    </Paper>
  </section>
);
