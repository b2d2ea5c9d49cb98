/*
 * Gathers a matter's open decisions on one page, above what was found by reading its documents.
 * The queries load independently, and an undefined result means that one hasn't arrived. From them
 * the page derives what is waiting, who may decide and whether a memo exists, and passes the
 * results down; the sections save changes themselves. Nothing is copied into local state except
 * whether the accept-all modal is open, so a saved decision shows once its query returns new data.
 */
import { useQuery } from "convex/react";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { canAcceptTogether } from "../../../shared/documents/accept-privilege-proposals";
import { missingDocKey } from "../../../shared/documents/missing-document";
import { askedCount, MAX_ASKED } from "../../../shared/documents/review-queue";
import { counted } from "../../../shared/text/counted";
import { GroupHead, Page, Paper, PlainButton, Stamp } from "../../kit";
import { useSay } from "../../platform/firm";
import { useCorpusLite } from "../../platform/matter/lite-docs";
import { isGuest, mayAsk, mayWork } from "../../platform/matter/matter-rights";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { isInCaseFile } from "../page/case-file";
import { ReceivedFiles } from "../requests/received-files";
import { AcceptAllPrivilegeModal } from "./accept-all-modal";
import { ClientCheck } from "./client-check";
import { DuplicateRow } from "./duplicate-row";
import { findReviewMemo } from "./earlier-memo";
import { ManyRows } from "./many-rows";
import { CastAndTimeline, MapSummary, type MatterMap } from "./matter-map";
import { MemoRequest } from "./memo-request";
import { MissingDocuments } from "./missing-documents";
import { PrivilegeRow } from "./privilege-row";
import { hasWords, isProvided } from "./review-rules";

/** What needs a person's decision, and what was found reading the whole file. */
export function ReviewPage({ matterId, onOpenDocument, onAskTolvo }: SectionPageProps) {
  const say = useSay();
  const map = useQuery(backend.intake.matterMap.getMatterMap, { matterId });
  const duplicates = useQuery(backend.intake.dedup.listDuplicateCandidates, { matterId });
  const privilege = useQuery(backend.intake.privilege.listNeedsReview, { matterId });
  // Undefined while loading, which the count below treats differently from an empty list.
  const received = useQuery(backend.fileRequests.listByMatter, { matterId })?.pending;
  const matter = useQuery(backend.projects.get, { matterId });
  const access = useQuery(backend.projects.myAccess, { matterId });
  const parties = useQuery(backend.matterParties.list, { matterId });
  // Closed tasks are included so that a document whose task is done still shows as being on the
  // to-do list; only dismissed tasks are left out further down.
  const tasks = useQuery(backend.tasks.listByMatter, { matterId, includeClosed: true });
  const workProduct = useQuery(backend.workProduct.list, { matterId });
  // Until the answers arrive every reference counts as open. The total may be too high for a
  // moment, but the page doesn't claim too early that nothing is waiting.
  const answers = useQuery(backend.intake.matterMap.listMissingReviews, { matterId }) ?? [];
  // The rows may be only part of the documents while loading. Drafting a memo and the document
  // count therefore wait for the flag.
  const { rows: documents, complete: hasAllDocuments } = useCorpusLite(matterId);
  const [acceptsAll, setAcceptsAll] = useState(false);

  // The memo button, cast, timeline and missing documents all hang on this, so a map in another
  // status shows only its summary.
  const readyMap = map?.status === "ready" ? map : undefined;
  // Asks only when a client is set but not yet confirmed, and only once access is known, so a
  // guest doesn't see the question flash up during loading.
  const setupPending = Boolean(matter?.clientPartyId && !matter.setupConfirmedAt && access && !isGuest(access));
  // Passed to the rows as their right to answer; without it they still show, but without the means
  // to decide.
  const canDecide = mayWork(access);
  // Undefined does two jobs: it hides the memo button, and it tells the cast and timeline that
  // asking isn't available.
  const onAsk = access && mayAsk(access) ? onAskTolvo : undefined;
  // Missing lists are searched as empty ones, so undefined may mean "not loaded yet" as well as
  // "no memo".
  const memo = findReviewMemo(documents ?? [], workProduct ?? []);
  // Counts provided documents created strictly after the memo, for the question asked before
  // drafting again. Without a memo there is nothing to compare with, and the count is 0.
  const added = memo ? (documents ?? []).filter((row) => isProvided(row) && row.createdAt > memo.time).length : 0;
  // How many entries may be accepted in one go. The button is offered from two upwards, since a
  // single one has its own Confirm.
  const sure = privilege?.filter(canAcceptTogether).length ?? 0;
  const answered = new Set(answers.map(({ key }) => key));
  // Each description goes through the same key function as the task keys, and is compared with the
  // key stored on the answer. Both sides must keep using the same key, or answered references
  // would come back as open.
  const openDocs = readyMap?.missingDocs?.filter(({ description }) => !answered.has(missingDocKey(description))) ?? [];
  // The same as the tab's count.
  const lists = [received, duplicates, privilege];
  // A list that is still loading adds 0.
  const listed = lists.reduce((sum, list) => sum + (list?.length ?? 0), 0);
  // With 2 received files, 3 duplicates, 1 privilege entry, 2 open references and the client
  // unconfirmed, this gives 6 + 2 + 1 = 9.
  const waiting = listed + openDocs.length + (setupPending ? 1 : 0);
  // A list that reaches the limit may have more behind it, so the total gets a "+" after it.
  const isMore = lists.some((list) => (list?.length ?? 0) >= MAX_ASKED);
  // An empty array is truthy and undefined is not, so every list must have arrived before the page
  // says that nothing is waiting.
  const nothingPending = Boolean(readyMap && lists.every(Boolean) && waiting === 0);
  // Undefined while either query loads, or when the client isn't among the matter's parties.
  const clientName = parties?.find(({ partyId }) => partyId === matter?.clientPartyId)?.party?.name;
  return (
    <div className="@container pt-5">
      <Page
        width="wide"
        eyebrow={
          <>
            Curation
            {waiting > 0 ? (
              <>
                {" · "}
                <strong className="font-semibold text-accent-ink">
                  {waiting}
                  {isMore && "+"} waiting on you
                </strong>
              </>
            ) : (
              readyMap && " · nothing waiting"
            )}
          </>
        }
        title="Review Items"
        facts="What needs your decision, and what Tolvo found reading the file."
        actions={
          readyMap &&
          onAsk && (
            <MemoRequest
              key={matterId}
              // Half a list may not hold the memo that is there.
              matter={hasAllDocuments && workProduct ? matter : undefined}
              memo={memo}
              added={added}
              onAsk={onAsk}
            />
          )
        }
      >
        <div className="grid grid-cols-[minmax(0,1fr)] gap-7 pt-2">
          {matter && setupPending && (
            <ReviewSection label={say("Who this firm represents")}>
              <Paper>
                <ClientCheck matter={matter} clientName={clientName} />
              </Paper>
            </ReviewSection>
          )}
          {received && received.length > 0 && (
            <ReviewSection label="Received files" count={askedCount(received.length)}>
              <Paper>
                <ReceivedFiles matterId={matterId} pending={received} />
              </Paper>
            </ReviewSection>
          )}
          {duplicates && duplicates.length > 0 && (
            <ReviewSection label="Duplicates to review" count={askedCount(duplicates.length)}>
              <Paper className="divide-y divide-line">
                <ManyRows
                  rows={duplicates.map((d) => (
                    <DuplicateRow key={d.relationshipId} d={d} canDecide={canDecide} onOpenDocument={onOpenDocument} />
                  ))}
                />
              </Paper>
            </ReviewSection>
          )}
          {privilege && privilege.length > 0 && (
            <ReviewSection
              label={
                privilege.some(({ privilegeState }) => privilegeState === "proposed")
                  ? "Privilege to confirm"
                  : "Authorship to confirm"
              }
              count={askedCount(privilege.length)}
              action={
                canDecide &&
                sure >= 2 && (
                  <PlainButton size="xs" look="soft" onClick={() => setAcceptsAll(true)}>
                    Accept all {sure}
                  </PlainButton>
                )
              }
            >
              <Paper className="@container divide-y divide-line">
                <ManyRows
                  rows={privilege.map((p) => (
                    <PrivilegeRow key={p.id} p={p} canConfirm={canDecide} onOpenDocument={onOpenDocument} />
                  ))}
                />
              </Paper>
            </ReviewSection>
          )}
          {nothingPending && (
            <ReviewSection label="Needs your review" count={0}>
              <p className="text-muted">
                Nothing waiting on you. Duplicates and privilege questions land here as Tolvo reads.
              </p>
            </ReviewSection>
          )}
          <ReviewSection
            label="What Tolvo read"
            count={documentCount(map, hasAllDocuments ? documents?.filter(isInCaseFile).length : 0)}
          >
            <MapSummary map={map} hasProvided={documents?.some(isProvided)} isUnread={!documents?.some(hasWords)} />
          </ReviewSection>
          {readyMap && (readyMap.cast?.length || readyMap.timeline?.length) ? (
            <CastAndTimeline
              map={readyMap}
              matter={matter}
              people={parties?.flatMap(({ party, role }) =>
                party ? [party.name, ...party.aliases].map((name) => ({ name, role })) : [],
              )}
              canAdd={canDecide}
              onAsk={onAsk}
            />
          ) : null}
          {readyMap && (readyMap.missingDocs?.length || answers.length > 0) ? (
            <ReviewSection
              label="Referenced but not in the file"
              action={openDocs.length > 0 && <Stamp tone="gold">{openDocs.length} to check</Stamp>}
            >
              <MissingDocuments
                matterId={matterId}
                mapId={readyMap._id}
                open={openDocs}
                answers={answers}
                onTodoList={
                  new Set(tasks?.flatMap(({ status, sourceKey }) => (status !== "dismissed" && sourceKey) || []))
                }
                canAnswer={canDecide}
              />
            </ReviewSection>
          ) : null}
        </div>
      </Page>
      {acceptsAll && privilege && (
        <AcceptAllPrivilegeModal matterId={matterId} queue={privilege} onClose={() => setAcceptsAll(false)} />
      )}
    </div>
  );
}

/** How many the map was made of, and how many there are: some can't be read, and others have come since. */
function documentCount(map: MatterMap | undefined, listed = 0): string | undefined {
  // A map that is missing or has no count becomes 0, and no text is shown for it.
  const ready = map?.docCountAtRun ?? 0;
  // Without its own figure, the covered number is taken to be the whole run.
  const covered = map?.docsCovered ?? ready;
  // The larger number wins because the caller passes 0 until the document list is complete. With
  // 120 at the run, 118 covered and 125 listed now, the text is "118 of" a count of 125; before
  // the list is complete it is "118 of" 120.
  const count = Math.max(ready, listed);
  if (ready === 0) return undefined;
  // The "of" part appears only when something wasn't covered. The fixed locale groups the digits
  // the same way on every machine: 1204 gives "1,204".
  return `${covered < count ? `${covered.toLocaleString("en-US")} of ` : ""}${counted(count, "document")}`;
}

/**
 * The label is both the visible heading and the section's accessible name. The minmax(0,1fr)
 * column lets wide content shrink to the page instead of stretching it.
 */
const ReviewSection = (props: { label: string; count?: string | number; action?: ReactNode; children: ReactNode }) => (
  <section aria-label={props.label} className="grid grid-cols-[minmax(0,1fr)] gap-2">
    <GroupHead label={props.label} count={props.count}>
      {props.action}
    </GroupHead>
    {props.children}
  </section>
);
