/** The cards of the overview that lead to what waits, what was drafted and what was received. */
import { useQuery } from "convex/react";
import type { ReactNode } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";
import { isInCaseFile } from "../../files/page/case-file";
import { Bones, Door, FileTypeIcon, ListRow, PlainButton, Rows, relativeTime, Stamp, Waits } from "../../kit";
import { useSay } from "../../platform/firm";
import { useCorpusLite } from "../../platform/matter/lite-docs";
import { goSection, type Section, type SectionPageProps } from "../../platform/matter/matter-view";
import { withNumbers } from "../../platform/matter/numbered-names";
import { useMayWrite } from "../../platform/matter/use-may-write";
import { usePlatform } from "../../platform/platform";
import { isBuildFile } from "../drafts/draft-rules";
import { lastChanged } from "../drafts/sort-drafts";

type DoorProps = Pick<SectionPageProps, "matterId" | "onOpenDocument">;
/**
 * The common shape that drafts and files are mapped to before PapersDoor sees them. A larger time
 * counts as newer.
 */
type Paper = { _id: DocumentId; filename: string; fileType: string; name: string; time: number };
/**
 * Taken from the callback's own first parameter, so a row's _id always fits onOpenDocument.
 */
type DocumentId = Parameters<SectionPageProps["onOpenDocument"]>[0];

/**
 * The list in PapersDoor sits in a box of fixed height that clips what overflows, so a higher
 * number here needs a look at that height too.
 */
const ROWS = 4;

/** Leads to the whole list. */
export function ToSection({ section, children }: { section: Section; children: ReactNode }) {
  const platform = usePlatform();
  return (
    <PlainButton size="xs" look="soft" onClick={() => goSection(platform, section)}>
      {children} →
    </PlainButton>
  );
}

/**
 * Shows how much waits in the matter and what kinds of things they are. The number in the head and
 * the choice between sentence and list rest on total, while the rows come from the separate
 * counts. Every row leads to the same section, whatever its kind.
 */
export function ReviewDoor({ matterId }: Pick<DoorProps, "matterId">) {
  const say = useSay();
  const platform = usePlatform();
  // Undefined until the query answers; the card then shows bars and no count, so the zeros filled
  // in below are never displayed as a result.
  const waiting = useQuery(backend.intake.reviewQueue.count, { matterId });
  const { total = 0, capped = false, duplicates = 0, privilege = 0, authorship = 0 } = waiting ?? {};
  const { missing = 0, received = 0, setup = 0 } = waiting ?? {};
  // Each entry is either a line of text or false, and the filter drops the false ones. With setup
  // 1, received 3 and the rest 0, two rows remain, in the order written here. The text also serves
  // as the React key, so two entries must not produce the same wording.
  const rows = [
    setup > 0 && say("The client to confirm"),
    received > 0 && counted(received, "received file"),
    duplicates > 0 && counted(duplicates, "possible duplicate"),
    privilege > 0 && counted(privilege, "privilege check"),
    authorship > 0 && counted(authorship, "author to confirm", "authors to confirm"),
    missing > 0 && counted(missing, "missing document"),
  ].filter((row) => row !== false);
  // A capped count gets a plus sign: a total of 50 with capped set reads "50+", without it "50". A
  // total of zero is shown as a plain number, outside the Waits mark.
  const shown = `${total}${capped ? "+" : ""}`;
  return (
    <Door
      label="Needs your review"
      count={waiting && (total > 0 ? <Waits>{shown}</Waits> : shown)}
      actions={<ToSection section="review">Review</ToSection>}
    >
      {!waiting ? (
        <Loading />
      ) : total === 0 ? (
        <Sentence>Nothing waiting on you.</Sentence>
      ) : (
        <Rows label="To review">
          {rows.map((row) => (
            <ListRow key={row}>
              <Stamp tone="gold">To review</Stamp>
              <button
                type="button"
                title={row}
                onClick={() => goSection(platform, "review")}
                className="opens min-w-0 truncate text-left"
              >
                {row}
              </button>
            </ListRow>
          ))}
        </Rows>
      )}
    </Door>
  );
}

/**
 * Merges two lists of documents into one card. A draft is named by its display title, or by its
 * filename when the title is missing or empty, and is ordered by lastChanged.
 */
export function DraftsDoor({ matterId, onOpenDocument }: DoorProps) {
  // Here the right to write only changes the sentence shown for an empty list.
  const { mayWrite } = useMayWrite(matterId);
  const made = useQuery(backend.documents.listGenerated, { matterId });
  const own = useQuery(backend.documents.listFirmWorkProduct, { matterId });
  // Stays undefined until both queries have answered, so the card does not show half the drafts
  // and then jump. An empty array is truthy and does not hold it back. Build files are filtered
  // out of the first list only.
  const drafts = made && own && [...made.filter((doc) => !isBuildFile(doc)), ...own];
  return (
    <PapersDoor
      label="Drafts"
      papers={drafts?.map((doc) => ({ ...doc, name: doc.displayTitle || doc.filename, time: lastChanged(doc) }))}
      actions={<ToSection section="work-product">All drafts</ToSection>}
      empty={mayWrite ? "Nothing drafted yet — ask Tolvo for a memo, letter, or timeline." : "Nothing drafted yet."}
      onOpen={onOpenDocument}
    />
  );
}

/**
 * Lists the files that belong to the case file, ordered by when they were created, unlike the
 * drafts, which go by their last change.
 */
export function FilesDoor({ matterId, onOpenDocument }: DoorProps) {
  const platform = usePlatform();
  // Governs both the add button and the empty sentence. The button leads to the documents section
  // and does not open a file chooser itself.
  const { mayAdd } = useMayWrite(matterId);
  // While rows is undefined the card shows its loading state. withNumbers runs before the
  // isInCaseFile filter and so sees the whole list; swapping the two would hand it a shorter one.
  const { rows } = useCorpusLite(matterId);
  return (
    <PapersDoor
      label="Files"
      papers={
        rows &&
        withNumbers(rows)
          .filter(isInCaseFile)
          .map((doc) => ({ ...doc, name: doc.filename, time: doc.createdAt }))
      }
      actions={
        <>
          {mayAdd && (
            <PlainButton size="xs" onClick={() => goSection(platform, "documents")}>
              + Add files
            </PlainButton>
          )}
          <ToSection section="documents">All files</ToSection>
        </>
      }
      empty={mayAdd ? "No files yet — add the matter's documents." : "No files yet."}
      onOpen={onOpenDocument}
    />
  );
}

/** The newest few papers, always in the room of four. */
function PapersDoor(props: {
  label: string;
  /**
   * Undefined means still loading, an empty array means there are none; the two are drawn
   * differently.
   */
  papers?: Paper[];
  actions: ReactNode;
  empty: string;
  onOpen: SectionPageProps["onOpenDocument"];
}) {
  const { papers, onOpen } = props;
  // toSorted returns a copy, so the caller's array keeps its order. Sorting has to come before the
  // cut, or the first four would be shown instead of the newest four. The head counts all papers:
  // six give a count of 6 and four rows.
  const newest = papers?.toSorted((a, b) => b.time - a.time).slice(0, ROWS);
  return (
    <Door label={props.label} count={papers?.length} actions={props.actions}>
      <div className="h-44 overflow-clip">
        {!newest ? (
          <Loading />
        ) : newest.length === 0 ? (
          <Sentence>{props.empty}</Sentence>
        ) : (
          <Rows label={props.label}>
            {newest.map(({ _id, fileType, filename, name, time }) => (
              <ListRow key={_id}>
                <FileTypeIcon fileType={fileType} filename={filename} size={22} />
                <button
                  type="button"
                  dir="auto"
                  title={name}
                  onClick={() => onOpen(_id)}
                  className="opens min-w-0 flex-1 truncate text-left"
                >
                  {name}
                </button>
                <span className="flex-none text-small text-muted">{relativeTime(time)}</span>
              </ListRow>
            ))}
          </Rows>
        )}
      </div>
    </Door>
  );
}

const Loading = () => <Bones widths={[40]} className="px-4 py-4" />;
const Sentence = ({ children }: { children: ReactNode }) => <p className="px-4 py-3 text-muted">{children}</p>;
