import type { Id } from "../../../backend/_generated/dataModel";
import { FileTypeIcon } from "../../kit";
import type { OpenDocument } from "../../platform/matter/open-document";

/** A document by its name, which opens it beside the page. */
export const DocName = (props: { id: Id<"documents">; name: string; onOpenDocument: OpenDocument }) => (
  <button
    type="button"
    data-tip="Open this file beside the page"
    onClick={() => props.onOpenDocument(props.id)}
    className="inline-flex min-w-0 max-w-full items-center gap-2 text-left font-medium hover:underline"
  >
    <FileTypeIcon filename={props.name} size={18} />
    <span className="truncate" title={props.name}>
      {props.name}
    </span>
  </button>
);
