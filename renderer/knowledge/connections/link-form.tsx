/*
 * Shows the form that links the current matter to another of the same organization and sends the
 * link to the backend. The choices come from a query less the ids the parent leaves out, and the
 * chosen id is looked up again in that list on each render. Guest lists of both matters decide
 * whether a notice about sharing appears. Submitting runs one mutation: success closes the form,
 * failure keeps it open with the entries and a message.
 */
import { useMutation, useQuery } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  CheckBox,
  errKind,
  extractError,
  FieldNote,
  INPUT,
  isUserFacingBackendError,
  PlainButton,
  PrimaryButton,
  reportCaught,
  Select,
  SteadyLabel,
} from "../../kit";
import { LINK_TYPES, type LinkType } from "./link-types";

/** Joins this matter with another one. Across clients nothing is shared until somebody has reviewed conflicts. */
export function LinkForm(props: {
  matterId: Id<"projects">;
  organizationId: Id<"organizations">;
  /**
   * Ids that must not be offered. The parent passes this matter itself and those it is already
   * linked to.
   */
  leaveOut: readonly Id<"projects">[];
  onClose: () => void;
}) {
  const { matterId, onClose } = props;
  const matters = useQuery(backend.projects.list, { organizationId: props.organizationId });
  const link = useMutation(backend.matterAssociations.link);
  const [otherId, setOtherId] = useState("");
  const [type, setType] = useState<LinkType>("related_litigation");
  const [note, setNote] = useState("");
  const [shareCorpus, setShareCorpus] = useState(true);
  const [isBusy, setIsBusy] = useState(false);
  const [problem, setProblem] = useState<string>();
  // Stays undefined until the matters have loaded, so "No other matters available to link."
  // appears for a loaded, empty list and not during loading.
  const offered = matters?.filter(({ _id }) => !props.leaveOut.includes(_id));
  // Looked up in the offered list rather than trusted from state: if the chosen matter drops out
  // of that list, other becomes undefined and the submit button is disabled.
  const other = offered?.find(({ _id }) => _id === otherId);
  const guestsHere = useQuery(backend.projectMembers.listByMatter, { matterId }) ?? [];
  // Convex runs no query for "skip", so nothing is fetched until a matter is chosen, and the count
  // falls back to zero.
  const guestsThere = useQuery(backend.projectMembers.listByMatter, other ? { matterId: other._id } : "skip") ?? [];
  // Guests on either side are enough. None here and two there add up to 2 and bring the notice;
  // unticking the corpus box takes it away again, since nothing would be shared.
  const isReadByGuests = shareCorpus && other !== undefined && guestsHere.length + guestsThere.length > 0;

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // Stops a second submit while the first is under way, and narrows other for the call below.
    if (!other || isBusy) return;
    setIsBusy(true);
    setProblem(undefined);
    try {
      // A note of nothing but spaces is trimmed away and sent as undefined, so no blank note goes
      // to the backend.
      await link({ matterAId: matterId, matterBId: other._id, type, shareCorpus, note: note.trim() || undefined });
      // Reached only once the mutation has succeeded.
      onClose();
    } catch (failure) {
      // Failures the backend words for users are just shown. Others are reported as well, by their
      // kind and the matter's id.
      if (!isUserFacingBackendError(failure)) reportCaught("related-matters", errKind(failure), { matterId });
      setProblem(extractError(failure) ?? "Could not link matter");
    } finally {
      // Runs after success and failure alike, so the button works again for another try.
      setIsBusy(false);
    }
  };
  // The type select looks its value up in LINK_TYPES and keeps the present type when there is no
  // match, so the state holds a known LinkType without a cast.
  return (
    <form onSubmit={submit} aria-label="Link a matter" className="border-b border-line bg-canvas py-4 pr-4 pl-10.5">
      <div className="grid max-w-208 grid-cols-[minmax(0,1fr)] gap-2.5 @xl:grid-cols-[minmax(0,1fr)_216px]">
        <Select
          aria-label="Matter to link"
          autoFocus
          value={otherId}
          onChange={setOtherId}
          options={[
            { value: "", label: "Select a matter…" },
            ...(offered ?? []).map(({ _id, name }) => ({ value: _id, label: name })),
          ]}
        />
        <Select
          aria-label="How they belong together"
          value={type}
          onChange={(value) => setType(LINK_TYPES.find(({ id }) => id === value)?.id ?? type)}
          options={LINK_TYPES.map(({ id, label }) => ({ value: id, label }))}
        />
        <input
          aria-label="Note (optional)"
          placeholder="Note (optional)"
          value={note}
          onChange={({ target }) => setNote(target.value)}
          className={`h-9 @xl:col-span-2 ${INPUT}`}
        />
        <div className="flex flex-wrap items-center gap-2 @xl:col-span-2">
          <span className="min-w-0 flex-1">
            <CheckBox checked={shareCorpus} onChange={setShareCorpus}>
              Let the agent consult this matter’s corpus
            </CheckBox>
          </span>
          <PlainButton size="sm" onClick={onClose}>
            Cancel
          </PlainButton>
          <PrimaryButton size="sm" type="submit" disabled={!other || isBusy}>
            <SteadyLabel show={isBusy ? "Linking…" : "Link matter"} labels={["Link matter", "Linking…"]} />
          </PrimaryButton>
        </div>
        {isReadByGuests && (
          <FieldNote
            hint="One of these matters has guests. They read in its chats what Tolvo takes from the other one."
            className="@xl:col-span-2"
          />
        )}
        {offered?.length === 0 && <p className="text-ui text-muted">No other matters available to link.</p>}
        {problem && <FieldNote error={problem} />}
      </div>
    </form>
  );
}
