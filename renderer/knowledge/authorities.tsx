/** The case law, statutes and rules that the assistant may cite on a matter. */
import { useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { KnowledgeSection, SecondaryButton } from "../kit";
import type { MatterRecord } from "../platform/matter/matter-record";
import { isMatterAdmin } from "../platform/matter/matter-rights";
import { matterTextDraftKey, readDraft } from "../platform/unsent-text";
import { MatterText } from "./matter-text";

const EXAMPLE = `One authority per line, e.g.
Fla. R. Civ. P. 1.140(b)(6) — motion to dismiss standard
Hoffman v. Jones, 280 So. 2d 431 (Fla. 1973) — controls comparative negligence`;

/**
 * Shows the authorities as a section that can be folded. Whether they are being edited is kept
 * here, because the Edit button stands in the section's heading and the editor in its body.
 */
export function MatterKnowledgeAuthorities({ matterId }: { matterId: Id<"projects"> }) {
  const matter = useQuery(backend.projects.get, { matterId });
  const access = useQuery(backend.projects.myAccess, { matterId });
  // A draft that was left unsent opens the editor at once, so that it is not overlooked. The draft
  // is read on the first render only.
  const [isEditing, setIsEditing] = useState(
    () => readDraft(matterTextDraftKey(matterId, "providedAuthorities")) !== "",
  );
  // A count and not a boolean, so that each click on Edit gives the section a new signal: a second
  // click goes from 1 to 2, where true would stay true.
  const [openings, setOpenings] = useState(0);
  // Covers both a matter that is still loading and one that isn't there. It has to come after the
  // hooks, which must run on every render.
  if (!matter) return null;
  const edit = () => {
    setOpenings(openings + 1);
    setIsEditing(true);
  };
  return (
    <KnowledgeSection
      id="authorities"
      title="Legal authorities"
      summary={linesOf(matter.providedAuthorities).join(" · ") || "None given yet"}
      openSignal={openings}
      actions={
        isMatterAdmin(access) && (
          <SecondaryButton size="sm" disabled={isEditing} onClick={edit}>
            Edit
          </SecondaryButton>
        )
      }
    >
      <div className="py-4 pr-4 pl-10.5">
        <AuthoritiesCard matter={matter} editing={isEditing} onEditingChange={setIsEditing} />
      </div>
    </KnowledgeSection>
  );
}

/**
 * "A", an empty line and " B " become ["A", "B"], which the summary joins as "A · B". A missing
 * text gives an empty list, and the summary then falls back to its own words.
 */
const linesOf = (text = "") =>
  text
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);

/**
 * The parent decides about editing, and MatterText receives that unchanged. The field name must
 * stay the one in the draft key above, or a kept draft would not open the editor. A text of
 * nothing but spaces counts as none.
 */
export const AuthoritiesCard = (props: {
  matter: MatterRecord;
  editing: boolean;
  onEditingChange: (isEditing: boolean) => void;
}) => (
  <MatterText {...props} field="providedAuthorities" label="Legal authorities" rows={5} placeholder={EXAMPLE}>
    {props.matter.providedAuthorities?.trim() ? (
      <p className="max-w-thread whitespace-pre-line wrap-anywhere">{props.matter.providedAuthorities.trim()}</p>
    ) : (
      <p className="text-muted">Nothing yet. Add the case law, statutes, or rules Tolvo may cite for this matter.</p>
    )}
    <p className="mt-2 text-small text-muted">
      Tolvo cites only these and the record; anything else becomes an [AUTHORITY NEEDED] placeholder.
    </p>
  </MatterText>
);
