/*
 * Lays out the knowledge page of one matter as a column of notes, websites, connections and
 * authorities, each fed by the matter's id. The notes are keyed by that id, so moving to another
 * matter mounts them afresh and drops their local state.
 */
import { useQuery } from "convex/react";
import { api as backend } from "../../backend/_generated/api";
import { PageHead } from "../kit";
import { mayWork } from "../platform/matter/matter-rights";
import type { SectionPageProps } from "../platform/matter/matter-view";
import { MatterKnowledgeAuthorities } from "./authorities";
import { ConnectionsSection } from "./connections/connections-section";
import { MatterKnowledgeNotes } from "./notes/notes-section";
import { MatterKnowledgeWebsites } from "./websites/websites-card";

/** What the assistant draws on for one matter beyond the matter's own files. */
export function RelatedMattersPage({ matterId }: SectionPageProps) {
  // Undefined until the query answers. Here it decides just whether the websites can be edited.
  const access = useQuery(backend.projects.myAccess, { matterId });
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-3">
      <div className="mb-2">
        <PageHead eyebrow="What Tolvo draws on" title="Matter Knowledge" />
      </div>
      <MatterKnowledgeNotes key={matterId} matterId={matterId} />
      <MatterKnowledgeWebsites matterId={matterId} canEdit={mayWork(access)} />
      <ConnectionsSection matterId={matterId} />
      <MatterKnowledgeAuthorities matterId={matterId} />
    </div>
  );
}
