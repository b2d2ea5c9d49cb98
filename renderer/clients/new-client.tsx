import type { Id } from "../../backend/_generated/dataModel";
import { NewMatterModal } from "../people/new-matter/new-matter-modal";
import { usePlatform } from "../platform/platform";

/** How a client comes into the firm: with the first matter, after the check for conflicts. */
export function NewClientModal(props: { organizationId: Id<"organizations">; onClose: () => void }) {
  const { navigate } = usePlatform();
  return (
    <NewMatterModal
      organizationId={props.organizationId}
      onClose={props.onClose}
      onCreated={(matterId) => {
        props.onClose();
        navigate(`/matters/${matterId}?section=chats`);
      }}
    />
  );
}
