import { useQuery } from "convex/react";
import { FileText, Layers } from "lucide-react";
import { api as backend } from "../../../backend/_generated/api";
import { ListPage, ListRow, RowName, Rows, Stamp } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { useHomeList } from "./use-home-list";

export function WorkProductScreen() {
  const drafts = useQuery(backend.home.workProductAll, useHomeList("Drafts"));
  const { navigate } = usePlatform();
  return (
    <ListPage
      glyph={<Layers aria-hidden="true" className="icon text-soft" />}
      title="Drafts"
      count={drafts ? `${drafts.length} across your matters` : "Loading…"}
      isLoading={!drafts}
      empty={{ title: "Documents Tolvo drafts on your matters land here." }}
    >
      {drafts && drafts.length > 0 && (
        <Rows label="Drafts">
          {drafts.map(({ _id, name, matterId, matterName, status, kind }) => (
            <ListRow key={_id} lines={2}>
              <FileText aria-hidden="true" className="icon flex-none text-muted" />
              <RowName
                name={name}
                facts={matterName}
                onOpen={() => navigate(`/matters/${matterId}?section=work-product`)}
              />
              {status === "draft" ? (
                <Stamp tone="gold">Draft</Stamp>
              ) : (
                <Stamp tone="green">{kind === "generated" ? "Ready" : "Done"}</Stamp>
              )}
            </ListRow>
          ))}
        </Rows>
      )}
    </ListPage>
  );
}
