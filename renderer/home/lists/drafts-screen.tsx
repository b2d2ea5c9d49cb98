/** The list of the newest documents that Tolvo has drafted on all matters. */
import { useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { FileText, Layers } from "lucide-react";
import { api as backend } from "../../../backend/_generated/api";
import { MOST_DRAFTS } from "../../../shared/documents/most-drafts";
import { ListPage, ListRow, LongList, RowName, Stamp } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { useHomeList } from "./use-home-list";

/**
 * Fewer drafts than MOST_DRAFTS are taken to be all there are. From that number on the heading
 * says "newest", as older ones may have been left out.
 */
export function WorkProductScreen() {
  // The hook also sets the crumbs above the page. Where it gives "skip", drafts stays undefined
  // and the page shows that it loads.
  const drafts = useQuery(backend.home.workProductAll, useHomeList("Drafts"));
  return (
    <ListPage
      glyph={<Layers aria-hidden="true" className="icon text-soft" />}
      title="Drafts"
      count={
        drafts ? `${drafts.length < MOST_DRAFTS ? "" : "newest "}${drafts.length} across your matters` : "Loading…"
      }
      isLoading={!drafts}
      empty={{ sub: "Documents Tolvo drafts on your matters land here." }}
    >
      {drafts && drafts.length > 0 && (
        <LongList count={drafts.length} rowHeight={60} keyOf={(index) => drafts[index]?._id ?? ""}>
          {(index) => drafts[index] && <DraftRow draft={drafts[index]} />}
        </LongList>
      )}
    </ListPage>
  );
}

type HomeDraft = FunctionReturnType<typeof backend.home.workProductAll>[number];

/**
 * The status decides before the kind does: a draft is stamped "Draft" whatever its kind, and of
 * the others generated ones read "Ready" and the rest "Done". Pressing the name opens the matter
 * at its work-product section, not the document itself.
 */
function DraftRow({ draft: { name, matterId, matterName, status, kind } }: { draft: HomeDraft }) {
  const { navigate } = usePlatform();
  return (
    <ListRow lines={2}>
      <FileText aria-hidden="true" className="icon flex-none text-muted" />
      <RowName name={name} facts={matterName} onOpen={() => navigate(`/matters/${matterId}?section=work-product`)} />
      {status === "draft" ? (
        <Stamp tone="gold">Draft</Stamp>
      ) : (
        <Stamp tone="green">{kind === "generated" ? "Ready" : "Done"}</Stamp>
      )}
    </ListRow>
  );
}
