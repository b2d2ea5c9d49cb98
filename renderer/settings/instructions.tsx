/*
 * Loads the user's own instructions and hands them to the shared playbook editor, which saves
 * through a mutation as markdown. Where the caller passes `onRunSetup`, an interview can be
 * started as well: as a first run from the empty state, or with `rerun: true` from the header once
 * there is text.
 */
import { useMutation, useQuery } from "convex/react";
import { api as backend } from "../../backend/_generated/api";
import { PlaybookEditor } from "../firm/playbook/playbook-editor";
import { Bones, PlainButton, PrimaryButton } from "../kit";

/** What the assistant keeps to when it works for this person. */
export function Instructions({ onRunSetup }: { onRunSetup?: (options?: { rerun?: boolean }) => void }) {
  const mine = useQuery(backend.playbooks.getMine);
  const store = useMutation(backend.playbooks.setPersonalPlaybook);
  // The editor is mounted only when the record has arrived, so it never takes a loading state for
  // empty instructions.
  if (!mine) return <Bones className="rounded-card border border-line bg-surface p-4" />;
  // Without `onRunSetup` both interview buttons are left out and the hint speaks only of writing.
  return (
    <PlaybookEditor
      ownerId="me"
      title="Your instructions"
      description="How Tolvo works with you — role, risk posture, drafting voice, output preferences. Yours alone."
      value={mine.personalPlaybook}
      updatedAt={mine.updatedAt}
      canEdit
      emptyHint={
        onRunSetup
          ? "No instructions yet — a ~10-minute interview writes them, or write them below."
          : "No instructions yet — write them below."
      }
      emptyAction={
        onRunSetup && (
          <PrimaryButton size="sm" onClick={() => onRunSetup()}>
            Run my personal setup
          </PrimaryButton>
        )
      }
      headerAction={
        onRunSetup &&
        mine.personalPlaybook && (
          <PlainButton
            size="sm"
            look="soft"
            data-tip="Tolvo re-runs the FULL interview and rewrites this profile"
            onClick={() => onRunSetup({ rerun: true })}
          >
            Re-run interview
          </PlainButton>
        )
      }
      onSave={(markdown) => store({ markdown })}
    />
  );
}
