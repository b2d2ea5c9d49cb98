/** Updates of the playbook that the firm's own practice suggests. */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  Bones,
  describeMutationError,
  INPUT,
  LinkButton,
  PrimaryButton,
  reportOnly,
  SecondaryButton,
  Stamp,
  SteadyLabel,
  Subject,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { basisLabel, type PlaybookProposal, patternText, REC_LABEL } from "./proposal-text";
import { WaitsBadge } from "./waits-badge";

/**
 * Measured after trimming, so spaces around a short text do not help it over the limit.
 */
const MIN_LENGTH = 10;

/**
 * Lists the open proposals of one organization, one row each. The rows are keyed by proposal, so
 * what is typed into one stays with it when the list changes.
 */
export function PlaybookProposals({ organizationId }: { organizationId: Id<"organizations"> }) {
  const proposals = useQuery(backend.playbookEvolution.listProposals, { organizationId });
  // Covers both the query that is still loading and an empty list: the whole section, heading
  // included, stays away until there is something to decide.
  if (!proposals?.length) return null;
  return (
    <Subject
      title="Proposed playbook updates"
      mark={<WaitsBadge>{proposals.length}</WaitsBadge>}
      about="Your team’s practice has drifted from the written standard often enough to suggest an update. You decide — nothing changes without your approval."
    >
      <ul className="rounded-card border border-accent-line bg-surface">
        {proposals.map((proposal) => (
          <ProposalRow key={proposal.id} proposal={proposal} />
        ))}
      </ul>
    </Subject>
  );
}

/**
 * One proposal with its decisions. What is typed, opened or failing lives in this row; whether a
 * text is being checked (`verifying`) or was turned down (`refusal`) comes with the proposal from
 * the backend. So an "edit" can go through here and still return later as a refusal.
 */
function ProposalRow({ proposal }: { proposal: PlaybookProposal }) {
  const say = useSay();
  const { id: proposalId, clauseKey, verifying, refusal } = proposal;
  const resolve = useMutation(backend.playbookEvolution.resolve);
  const recordView = useMutation(backend.playbookEvolution.recordEvidenceView);
  const [showsEvidence, setShowsEvidence] = useState(false);
  const [isWriting, setIsWriting] = useState(false);
  const [text, setText] = useState("");
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  // A recommendation without an entry is shown as "Clarify".
  const badge = REC_LABEL[proposal.recommendation] ?? REC_LABEL.clarify;
  // An error of the last click goes before the refusal. The refusal is hidden while a check runs,
  // so that an answer already given does not stand beside "Checking language…".
  const problem = error ?? (verifying ? undefined : refusal?.message);

  // Sends one decision. It can fail in two ways: the backend replies with an `error`, which is
  // shown word for word, or the call itself throws, which is turned into a message. Either way the
  // textarea stays open with its text, and the buttons are freed at the end.
  const decide = async (action: "edit" | "reject" | "defer") => {
    setIsBusy(true);
    setError(undefined);
    try {
      // The text goes along only with "edit"; for the others the spread of `false` adds nothing.
      // It is trimmed just as in the check of the length that enables the button.
      const reply = await resolve({ proposalId, action, ...(action === "edit" && { positionText: text.trim() }) });
      // A decision that went through closes the textarea but does not empty `text`, so opening it
      // again shows what was written.
      if (reply.error) setError(reply.error);
      else setIsWriting(false);
    } catch (failure) {
      setError(describeMutationError("playbook-proposal", failure, { proposalId }, "Couldn't apply — try again."));
    } finally {
      setIsBusy(false);
    }
  };
  const toggleEvidence = () => {
    // Recorded on opening and not on hiding, so opening twice records two views. Nothing waits for
    // it: if recording fails, that is reported and the evidence opens all the same.
    if (!showsEvidence) recordView({ proposalId }).catch(reportOnly("firm-playbook", { action: "recordView" }));
    setShowsEvidence(!showsEvidence);
  };
  return (
    <li className="grid grid-cols-[minmax(0,1fr)] gap-2 border-t border-line px-4 py-3 first:border-t-0">
      <div className="flex flex-wrap items-center gap-x-2">
        <h3 className="font-semibold wrap-anywhere first-letter:uppercase">{clauseKey.replaceAll("_", " ")}</h3>
        {badge && <Stamp tone={badge.tone}>{badge.text}</Stamp>}
        <span className="ml-auto text-small text-muted">
          {proposal.count}× / {proposal.windowMonths}mo
        </span>
      </div>
      <p className="max-w-[44rem] text-soft">{say(patternText(proposal))}</p>
      {proposal.currentPositionText && (
        <p className="border-l-2 border-line-strong pl-3 text-ui wrap-anywhere">
          <span className="text-muted">Current:</span> {proposal.currentPositionText}
        </p>
      )}
      {isWriting && (
        <textarea
          aria-label={`New standard position for ${clauseKey.replaceAll("_", " ")}`}
          // biome-ignore lint/a11y/noAutofocus: it opens on a click
          autoFocus
          rows={4}
          placeholder="New standard position (generic clause language — no deal text; a mechanical check rejects lifted language)…"
          value={text}
          onChange={(event) => setText(event.target.value)}
          className={`resize-y py-2 font-mono text-ui ${INPUT}`}
        />
      )}
      {problem && (
        <p role="alert" className="text-ui text-danger">
          {problem}
        </p>
      )}
      <div className="flex flex-wrap items-center gap-2">
        {verifying ? (
          <PrimaryButton size="sm" disabled>
            Checking language…
          </PrimaryButton>
        ) : isWriting ? (
          <PrimaryButton size="sm" disabled={isBusy || text.trim().length < MIN_LENGTH} onClick={() => decide("edit")}>
            Accept with this language
          </PrimaryButton>
        ) : (
          <PrimaryButton
            size="sm"
            disabled={isBusy}
            onClick={() => {
              // A refused text is offered again for correction, but only into an empty field.
              // Whatever the person has typed since the row was mounted is not overwritten.
              if (!text && refusal) setText(refusal.text);
              setIsWriting(true);
            }}
          >
            Write new position
          </PrimaryButton>
        )}
        <SecondaryButton size="sm" disabled={isBusy || verifying} onClick={() => decide("reject")}>
          Reject
        </SecondaryButton>
        <SecondaryButton size="sm" disabled={isBusy || verifying} onClick={() => decide("defer")}>
          Defer
        </SecondaryButton>
        <span className="ml-auto text-ui">
          <LinkButton onClick={toggleEvidence}>
            <SteadyLabel
              show={showsEvidence ? "Hide evidence" : "Show evidence"}
              labels={["Hide evidence", "Show evidence"]}
            />
          </LinkButton>
        </span>
      </div>
      {showsEvidence && <Evidence proposalId={proposalId} />}
    </li>
  );
}

/**
 * Mounted only while the evidence is open, so the query does not run for rows that nobody has
 * opened. Placeholder bars stand in until the reply arrives; after that, the deviations are
 * grouped by matter.
 */
function Evidence({ proposalId }: { proposalId: PlaybookProposal["id"] }) {
  const say = useSay();
  const reply = useQuery(backend.playbookEvolution.proposalEvidence, { proposalId });
  if (!reply) return <Bones widths={[30, 60]} />;
  return (
    <ul className="grid gap-2 border-t border-line pt-2.5 text-ui">
      {reply.evidence.map(({ matterId, matterName, deviations }) => (
        <li key={matterId}>
          <p className="font-medium">{matterName}</p>
          <ul className="text-muted">
            {deviations.map(({ basis, detail }, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: what was written down never changes its place
              <li key={place}>
                {say(basisLabel(basis))}
                {detail && ` — ${detail}`}
              </li>
            ))}
          </ul>
        </li>
      ))}
    </ul>
  );
}
