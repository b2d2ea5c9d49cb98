import { PageHead } from "../kit";
import type { SectionPageProps } from "../platform/matter-view";
import { MatterKnowledgeAuthorities } from "./authorities";
import { ConnectionsSection } from "./connections/connections-section";
import { MatterKnowledgeNotes } from "./notes/notes-section";
import { MatterKnowledgeWebsites } from "./websites/websites-card";

/** What the assistant draws on for one matter beyond the matter's own files. */
export const RelatedMattersPage = ({ matterId }: SectionPageProps) => (
  <div className="grid grid-cols-[minmax(0,1fr)] gap-3">
    <div className="mb-2">
      <PageHead eyebrow="What Tolvo draws on" title="Matter Knowledge" />
    </div>
    <MatterKnowledgeNotes key={matterId} matterId={matterId} />
    <MatterKnowledgeWebsites matterId={matterId} canEdit />
    <ConnectionsSection matterId={matterId} />
    <MatterKnowledgeAuthorities matterId={matterId} />
  </div>
);
