/** The firm's standing instructions to the assistant, and what is proposed for them. */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { LinkButton, PrimaryButton, tellFailure } from "../../kit";
import { useSay } from "../../platform/firm";
import { FirmMemoryCard } from "./firm-memory";
import { PlaybookEditor } from "./playbook-editor";
import { PlaybookProposals } from "./proposals";
import { PlaybookQuickStart } from "./quick-start";

/**
 * Loads the playbook once for the whole section and hands it down. Proposals and firm memory
 * appear only for those who may edit, while everybody else gets the editor with canEdit off. The
 * editor and the quick start both save through `store`.
 */
export function FirmPlaybookSection({ organizationId }: { organizationId: Id<"organizations"> }) {
  const say = useSay();
  const reply = useQuery(backend.playbooks.getForOrg, { organizationId });
  const setFirmPlaybook = useMutation(backend.playbooks.setFirmPlaybook);
  const setItemSkipped = useMutation(backend.firmSetup.setItemSkipped);
  // Whether the quick start is open. It stays open even if a playbook arrives meanwhile, and
  // learns of that through isOvertaken.
  const [isAsking, setIsAsking] = useState(false);
  // Changes only the words beside the button in this view; the lasting choice is stored by
  // setItemSkipped.
  const [isSkipped, setIsSkipped] = useState(false);
  if (!reply) return <div role="status" aria-label="Loading" className="h-96 animate-wait rounded-card bg-sunken" />;

  // Sends the text on record in this view along with the new one, so the backend can compare it
  // with what is stored by then. No playbook counts as an empty text. The promise is returned, so
  // the editor and the quick start can follow how the save went.
  const store = (markdown: string) =>
    setFirmPlaybook({ organizationId, markdown, seenTexts: { markdown: reply.firmPlaybook ?? "" } });
  // Shows the result before the backend has answered. If the call fails, the link comes back and
  // the failure is told, so nobody is left believing that the choice was kept.
  const skip = () => {
    setIsSkipped(true);
    setItemSkipped({ organizationId, itemId: "playbook", skipped: true }).catch((error) => {
      setIsSkipped(false);
      tellFailure("firm-playbook", { action: "setItemSkipped" })(error);
    });
  };
  return (
    <>
      {reply.canEdit && <PlaybookProposals organizationId={organizationId} />}
      {reply.canEdit && <FirmMemoryCard organizationId={organizationId} />}
      <PlaybookEditor
        ownerId={organizationId}
        title={say("Firm playbook")}
        description={say(
          "Your firm's standing instructions, in plain English — how letters should sound, positions you always take, when a partner reviews. Every teammate's Tolvo follows this; edits here are authoritative.",
        )}
        value={reply.firmPlaybook}
        updatedAt={reply.updatedAt}
        canEdit={reply.canEdit}
        emptyHint={say(
          "No playbook yet. Fastest start: answer five quick questions and Tolvo writes it — plain English in, plain English out. (Prefer a deeper pass? In chat, ask Tolvo to run the firm interview.)",
        )}
        emptyAction={
          reply.canEdit && (
            <div className="flex flex-wrap items-center gap-3 text-ui">
              {isSkipped ? (
                <span className="text-muted">Won’t ask again.</span>
              ) : (
                <LinkButton onClick={skip}>Skip this — don’t ask again</LinkButton>
              )}
              <PrimaryButton size="sm" onClick={() => setIsAsking(true)}>
                Answer a few questions
              </PrimaryButton>
            </div>
          )
        }
        onSave={store}
      />
      {isAsking && (
        <PlaybookQuickStart
          onDone={store}
          onClose={() => setIsAsking(false)}
          isOvertaken={reply.firmPlaybook !== null}
        />
      )}
    </>
  );
}
