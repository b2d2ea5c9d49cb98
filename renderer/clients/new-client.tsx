import { useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { ClientIntakeModal } from "../intake/new-client/client-intake-modal";
import { NEW_CLIENT_NOTICE } from "../intake/new-client/files-notice";
import { usePlatform } from "../platform/platform";

type NewClientProps = { organizationId: Id<"organizations">; onClose: () => void };

/** The dialog “New client”. Always there, so that what it asks for is known when it opens. */
export function NewClientModal({ isOpen, ...props }: NewClientProps & { isOpen: boolean }) {
  const members = useQuery(backend.organizationMembers.list, { organizationId: props.organizationId });
  const notice = useQuery(backend.users.featureNotice, { id: NEW_CLIENT_NOTICE });
  if (!isOpen) return null;
  return <OpenModal {...props} members={members ?? []} hasNews={notice?.seen === false && Date.now() < notice.until} />;
}

type Members = Parameters<typeof ClientIntakeModal>[0]["members"];

function OpenModal(props: NewClientProps & { members: Members; hasNews: boolean }) {
  const { navigate } = usePlatform();
  // Showing the news marks it as seen; it stays until the user has read it.
  const [intro] = useState(props.hasNews);
  return (
    <ClientIntakeModal
      organizationId={props.organizationId}
      members={props.members}
      intro={intro}
      onClose={props.onClose}
      onCreatedMatter={(matterId) => navigate(`/matters/${matterId}?section=chats`)}
    />
  );
}
