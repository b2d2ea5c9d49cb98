/** Tells that letters still go out with an address which no office has any more: it is a part of the uploaded file. */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { Notice, SecondaryButton } from "../../kit";

export function OldAddress(props: { organizationId: Id<"organizations">; onReplace?: () => void }) {
  const letterhead = useQuery(backend.letterhead.getForFirm, { organizationId: props.organizationId });
  if (!letterhead?.enabled || !letterhead.oldAddress) return null;
  return (
    <Notice
      tone="warn"
      title={`The letterhead still shows “${letterhead.oldAddress}”.`}
      action={
        props.onReplace && (
          <SecondaryButton size="sm" onClick={props.onReplace}>
            Replace it
          </SecondaryButton>
        )
      }
    >
      Letters go out with it until a letterhead with the new address is uploaded.
    </Notice>
  );
}
