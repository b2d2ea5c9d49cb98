import { useRef, useState } from "react";
import { MAX_CITE_CHECK_CHARS } from "../../../shared/legal/cite-check-limit";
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

/** The text under examination, and what came out. A newer check or file takes the place of one that still runs. */
export function useCiteCheck() {
  const [text, setText] = useState("");
  const [work, setWork] = useState<"reading" | "checking">();
  const [outcome, setOutcome] = useState<Outcome>({});
  const run = useRef(0);

  const begin = (kind: "reading" | "checking") => {
    run.current += 1;
    const own = run.current;
    setWork(kind);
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
      setOutcome(({ note: _, ...rest }) => ({ ...rest, ...(cutChars > 0 && { note: cutNote(cutChars) }) }));
    },
    async check() {
      const { end } = begin("checking");
      end(await verify(text));
    },
    async read(file: File) {
      const { isCurrent, end } = begin("reading");
      try {
        const extracted = await extractTextFromFile(file);
        if (!isCurrent()) return;
        if (!extracted.ok) return end({ error: EXTRACT_ERRORS[extracted.reason] });
        const found = extracted.text;
        const length = found.length.toLocaleString();
        setText(found.slice(0, MAX_CITE_CHECK_CHARS));
        if (found.length > MAX_CITE_CHECK_CHARS) {
          const limit = MAX_CITE_CHECK_CHARS.toLocaleString();
          const note = `${file.name} — ${length} characters, over the ${limit} limit. The first ${limit} are loaded; check the rest separately.`;
          return end({ note });
        }
        const note = `${file.name} — ${length} characters.`;
        setOutcome({ note });
        end(await verify(found));
      } catch (error) {
        reportError("citecheck-file-extract", error);
        end({ error: EXTRACT_ERRORS.unreadable });
      }
    },
  };
}

const cutNote = (chars: number): string =>
  `The pasted text goes ${chars.toLocaleString()} characters over the ${MAX_CITE_CHECK_CHARS.toLocaleString()} limit. Its end was left out; check the rest separately.`;

async function verify(text: string): Promise<Outcome> {
  try {
    return { ...(await api.citecheck.verify(text)), checked: text };
  } catch (error) {
    reportError("citecheck-verify", error);
    return { error: "Something went wrong — try again." };
  }
}
