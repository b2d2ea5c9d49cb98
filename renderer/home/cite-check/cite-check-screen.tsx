/*
 * Takes text that is typed, pasted, dropped or read from a chosen file, has its citations checked
 * and lists the verdicts, worst first. useCiteCheck holds the text, the work under way and the
 * results; the form feeds it through write, read and check and draws what comes back. A paste
 * takes two steps: the paste handler counts what will not fit, and the change that follows hands
 * that count to write. Old results stay in view after an edit, under a warning.
 */
import { CircleCheck, CircleQuestionMark, CircleX } from "lucide-react";
import { useRef } from "react";
import { MAX_CITE_CHECK_CHARS } from "../../../shared/legal/cite-check-limit";
import {
  Bones,
  LINK,
  ListRow,
  Notice,
  Page,
  Paper,
  PrimaryButton,
  Rows,
  Stamp,
  SteadyLabel,
  useFileDrop,
  WRITING,
  WritingFrame,
} from "../../kit";
import { useUser } from "../../platform/session/user";
import { useCrumbs } from "../../platform/top-bar-slots";
import { useCiteCheck } from "./use-cite-check";
import { kindLabel, NONE_RECOGNIZED, outcomeOf, type ShownVerdict, verdictMeta, worstFirst } from "./verdict-words";

const PLACEHOLDER = `Drop a Word doc or PDF here, or paste text — e.g.

Under Brown v. Board of Education, 347 U.S. 483 (1954), and Treas. Reg. §1.355-2(d), …`;
/**
 * Keyed by the work under way, with idle for none. The button passes all the texts along with the
 * shown one.
 */
const BUTTON = { reading: "Reading file…", checking: "Checking…", idle: "Check citations" } as const;

/** Verifies the citations of any text, without a matter. */
export function CiteCheckScreen() {
  useCrumbs([{ label: "Tools", to: "/tools" }, { label: "Cite-Check" }]);
  // The form mounts only once the user has loaded, so its hook does not run before that.
  const { isLoading } = useUser();
  return (
    <Page
      width="reading"
      title="Cite-Check"
      facts={
        <span className="block max-w-thread">
          Verify every citation in any document against the primary source — case law, U.S. Code, CFR and Treasury
          Regulations, IRS rulings. Documents are read on this machine; only the citations are looked up.
        </span>
      }
    >
      {isLoading ? <Bones /> : <CiteCheckForm />}
    </Page>
  );
}

function CiteCheckForm() {
  const { text, work, note, error, results, isChanged, write, check, read } = useCiteCheck();
  // The file input is hidden; the link under the text opens it through this ref.
  const chooser = useRef<HTMLInputElement>(null);
  /** Of the text that is being pasted; the box itself cuts it without a word. */
  const cutChars = useRef(0);
  // Only the first of several dropped files is read, and a drop without files does nothing.
  const { isOver, handlers } = useFileDrop(({ files }) => files[0] && void read(files[0]));
  return (
    <>
      <div {...handlers} className={`rounded-sheet ${isOver ? "ring-2 ring-action" : ""}`}>
        <WritingFrame
          note={
            <>
              {text.length.toLocaleString()} / {MAX_CITE_CHECK_CHARS.toLocaleString()} characters ·{" "}
              <button type="button" className={LINK} onClick={() => chooser.current?.click()}>
                or choose a .docx / .pdf
              </button>
            </>
          }
          actions={
            <PrimaryButton disabled={work !== undefined || !text.trim()} onClick={() => void check()}>
              <SteadyLabel show={BUTTON[work ?? "idle"]} labels={Object.values(BUTTON)} />
            </PrimaryButton>
          }
        >
          <textarea
            aria-label="Text to check"
            placeholder={PLACEHOLDER}
            maxLength={MAX_CITE_CHECK_CHARS}
            value={text}
            onPaste={({ currentTarget: { selectionStart, selectionEnd }, clipboardData }) => {
              // A textarea counts a line break as one character, while the clipboard may bring
              // two. Without this, each such break would add one to the overflow.
              const pasted = clipboardData.getData("text").replaceAll("\r\n", "\n");
              // What the text would be after the paste, less the limit. With a limit of 100, a
              // text of 90, 10 of them selected, and 40 pasted: 90 − 10 + 40 − 100 = 20 cut. With
              // 5 pasted it is −15, so write also gets negative numbers when there is room.
              cutChars.current = text.length - (selectionEnd - selectionStart) + pasted.length - MAX_CITE_CHECK_CHARS;
            }}
            onChange={({ target }) => {
              // The value has already been cut by maxLength, so the count is the only trace of
              // what was lost.
              write(target.value, cutChars.current);
              // Otherwise the next keystroke would report the same cut again.
              cutChars.current = 0;
            }}
            rows={results ? 6 : 11}
            className={`${WRITING} resize-y!`}
          />
        </WritingFrame>
        <input
          ref={chooser}
          type="file"
          hidden
          accept=".docx,.pdf,.txt,.md"
          onChange={({ target }) => {
            // Taken before the value is cleared, since clearing also empties the file list. It is
            // undefined when nothing was chosen.
            const file = target.files?.[0];
            target.value = ""; // So that the same file can be chosen again.
            if (file) void read(file);
          }}
        />
      </div>
      {note && <p className="-mt-2 px-1 text-small wrap-anywhere text-muted">{note}</p>}
      {error && <Notice tone="bad">{error}</Notice>}
      {results && isChanged && (
        <Notice tone="warn">The text was changed after this check. Check it again before you rely on it.</Notice>
      )}
      {results && <Results verdicts={results} />}
    </>
  );
}

/**
 * Keyed by the tone that outcomeOf returns; a new tone there needs a glyph here.
 */
const GLYPH = {
  bad: <CircleX aria-hidden="true" className="icon text-danger" />,
  good: <CircleCheck aria-hidden="true" className="icon text-success" />,
  open: <CircleQuestionMark aria-hidden="true" className="icon text-muted" />,
};

function Results({ verdicts }: { verdicts: readonly ShownVerdict[] }) {
  // An empty list means a check that found no citations. Before any check, results is not set and
  // this component is not drawn.
  if (verdicts.length === 0) {
    return <Notice>{NONE_RECOGNIZED}</Notice>;
  }
  const { headline, summary, tone } = outcomeOf(verdicts);
  return (
    <section className="mt-2 grid grid-cols-[minmax(0,1fr)] gap-3">
      <div role="status">
        <h2 className="flex items-center gap-2 text-head font-semibold">
          {GLYPH[tone]}
          {headline}
        </h2>
        <p className="text-soft">{summary}</p>
      </div>
      <Paper>
        <Rows label="Citations">
          {worstFirst(verdicts).map((row, place) => {
            const { raw, kind, detail } = row;
            // Renamed to stamp, because tone already means that of the headline: one row can be
            // good under a bad outcome.
            const { label, tone: stamp } = verdictMeta(row);
            return (
              <ListRow
                // biome-ignore lint/suspicious/noArrayIndexKey: the same citation may stand there twice, and none moves
                key={place}
                lines={2}
                className="grid grid-cols-[7.5rem_minmax(0,1fr)] items-start! py-3! hover:bg-surface!"
              >
                <span className="pt-0.5">
                  <Stamp tone={stamp}>{label}</Stamp>
                </span>
                <div className="min-w-0 wrap-anywhere">
                  <p className="font-mono text-ui font-medium">{raw}</p>
                  <p className="text-small text-muted">
                    {kindLabel(kind)}
                    {detail && ` — ${detail}`}
                  </p>
                </div>
              </ListRow>
            );
          })}
        </Rows>
      </Paper>
    </section>
  );
}
