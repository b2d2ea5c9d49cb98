/** Today's card of a person's favorite and most recent matters. */
import type { FunctionReturnType } from "convex/server";
import { BriefcaseBusiness, Star } from "lucide-react";
import type { api as backend } from "../../../backend/_generated/api";
import { BandCard, GroupLabel, ListRow, Rows, relativeTime } from "../../kit";
import { useOwnEdition } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import { CardLink, CardNote } from "./card-parts";

/**
 * Taken from the return type of the backend query, so a change to its fields shows up here as a
 * type error.
 */
type HomeMatters = FunctionReturnType<typeof backend.home.overview>["matters"];

/**
 * Shows favorites above recent matters, and tells three states apart by `matters` and `total`. The
 * "Recent" heading also appears when both lists are empty, so that the loading or empty note has a
 * heading above it; with two favorites and nothing recent, only "Favorites" is shown.
 */
export function Matters({ matters }: { matters?: HomeMatters }) {
  const { profile } = useOwnEdition();
  // While loading, `total` is undefined rather than 0, so the note about having no matters waits
  // for a real answer. The lists default to empty, which lets the code below read their lengths.
  const { total, favorites = [], recent = [] } = matters ?? {};
  return (
    <BandCard
      title="Matters"
      caption={matters && `${total} total`}
      foot={<CardLink to="/matters">All matters</CardLink>}
    >
      {favorites.length > 0 && (
        <>
          <GroupLabel label="Favorites" />
          <MatterRows label="Favorites" matters={favorites} isFavorite />
        </>
      )}
      {(recent.length > 0 || favorites.length === 0) && <GroupLabel label="Recent" />}
      {!matters && <CardNote>Loading…</CardNote>}
      {total === 0 && (
        <CardNote>
          {profile.surfaces.clients
            ? "No matters yet — open one from a client."
            : "No matters yet — open the first one under Matters."}
        </CardNote>
      )}
      <MatterRows label="Recent" matters={recent} />
    </BandCard>
  );
}

/**
 * Draws both lists, which differ only in label and icon; favorites therefore have to fit the type
 * of the recent matters. A long name is cut off in the row, so the button's `title` carries it in
 * full. Rows are keyed by `_id`, which must be unique within one list.
 */
function MatterRows(props: { label: string; matters: HomeMatters["recent"]; isFavorite?: boolean }) {
  const { navigate } = usePlatform();
  return (
    <Rows label={props.label}>
      {props.matters.map(({ _id, name, clientReference, activityAt }) => (
        <ListRow key={_id}>
          {props.isFavorite ? (
            <Star aria-hidden="true" className="icon icon-sm flex-none fill-accent text-accent" />
          ) : (
            <BriefcaseBusiness aria-hidden="true" className="icon icon-sm flex-none text-muted" />
          )}
          <span className="flex min-w-0 flex-1 items-baseline gap-1">
            <button
              type="button"
              dir="auto"
              title={name}
              onClick={() => navigate(`/matters/${_id}`)}
              className="opens min-w-0 truncate text-left font-semibold"
            >
              {name}
            </button>
            {clientReference && (
              <span className="max-w-2/5 flex-none truncate text-small text-muted">· {clientReference}</span>
            )}
          </span>
          <span className="flex-none text-small text-muted">{relativeTime(activityAt)}</span>
        </ListRow>
      ))}
    </Rows>
  );
}
