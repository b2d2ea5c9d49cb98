/**
 * The text whose citations are checked, and what came out. A newer check or file takes the place of one that still
 * runs.
 */
import { useRef, useState } from "react";
import { cutFileText, cutPasteNote } from "../../../shared/legal/cite-check-limit";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import { reportError } from "../../kit";
import { EXTRACT_ERRORS, extractTextFromFile } from "./extract-text";

type Outcome = {
  /** About the last file. */
  note?: string;
  error?: string;
  results?: CitationVerdict[];
  /** The text that the results are about. */
  checked?: string;
};

/**
 * Each check or file takes the next number from begin, and only the holder of the newest number
 * may still write its outcome.
 */
export function useCiteCheck() {
  const [text, setText] = useState("");
  const [work, setWork] = useState<"reading" | "checking">();
  const [outcome, setOutcome] = useState<Outcome>({});
  // A ref, because a run that is still waiting must see the newest number and not the one from its
  // own render.
  const run = useRef(0);

  const begin = (kind: "reading" | "checking") => {
    run.current += 1;
    const own = run.current;
    setWork(kind);
    // A check keeps the note about the file it may have come from; reading a new file clears
    // everything.
    setOutcome(({ note }) => (kind === "checking" ? { note } : {}));
    return {
      isCurrent: () => own === run.current,
      end(result: Outcome) {
        if (own !== run.current) return;
        setWork(undefined);
        setOutcome(({ note }) => ({ note, ...result }));
      },
    };
  };

  return {
    text,
    work,
    ...outcome,
    isChanged: outcome.checked !== undefined && outcome.checked.trim() !== text.trim(),
    /** `cutChars`: how many characters of a pasted text found no room any more. */
    write(typed: string, cutChars = 0) {
      setText(typed);
      // Results stay while the user types, and isChanged tells that they belong to an older text.
      // The old note goes in any case.
      setOutcome(({ note: _, ...rest }) => ({ ...rest, ...(cutChars > 0 && { note: cutPasteNote(cutChars) }) }));
    },
    async check() {
      const { end } = begin("checking");
      end(await verify(text));
    },
    async read(file: File) {
      const { isCurrent, end } = begin("reading");
      try {
        const extracted = await extractTextFromFile(file);
        // Without this, a file overtaken by a newer run would still replace the text.
        if (!isCurrent()) return;
        if (!extracted.ok) return end({ error: EXTRACT_ERRORS[extracted.reason] });
        const { text: found, note, isCut } = cutFileText(file.name, extracted.text);
        setText(found);
        // A text that was cut is shown with its note, but no check is started for it here.
        if (isCut) return end({ note });
        setOutcome({ note });
        // Hands over the found text itself, since text still has its value from the render that
        // called read.
        end(await verify(found));
      } catch (error) {
        reportError("citecheck-file-extract", error);
        end({ error: EXTRACT_ERRORS.unreadable });
      }
    },
  };
}

/**
 * Turns a failure into an outcome, so end is still reached and the work state is cleared. checked
 * is set only on success.
 */
async function verify(text: string): Promise<Outcome> {
  try {
    return { ...(await api.citecheck.verify(text)), checked: text };
  } catch (error) {
    reportError("citecheck-verify", error);
    return { error: "Something went wrong — try again." };
  }
}
