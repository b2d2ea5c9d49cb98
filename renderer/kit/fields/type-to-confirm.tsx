/** Has the thing's name typed, exactly, before something is done that can't be taken back. */
import { Check } from "lucide-react";
import { useId } from "react";
import { CopyButton } from "../copy-button";
import { INPUT } from "./fields";

/** Small slips count here on purpose; only blanks around the name don't. */
export const isNameTyped = (typed: string, expected: string): boolean => typed.trim() === expected;

/**
 * The component holds no text itself: each keystroke goes out through `onChange` and shows only
 * once the owner passes it back as `typed`. A match is displayed but not reported, so an owner
 * that holds back its action until then has to call `isNameTyped` with the same two strings.
 */
export function TypeToConfirm(props: {
  /**
   * Compared as it stands, since only the typed text is trimmed: with " Acme" here, typing " Acme"
   * gives "Acme" and never matches.
   */
  expected: string;
  typed: string;
  onChange: (typed: string) => void;
  prompt?: string;
  ariaLabel?: string;
}) {
  const id = useId();
  // Worked out anew at each drawing, so the border, the check mark and the status text can't
  // disagree.
  const isTyped = isNameTyped(props.typed, props.expected);
  return (
    <div className="grid gap-1.5">
      <p className="text-ui font-semibold">{props.prompt ?? "To confirm, type the matter name exactly:"}</p>
      <p id={id} className="flex items-center gap-1.5 text-ui">
        <span className="min-w-0 font-medium wrap-anywhere">{props.expected}</span>
        <CopyButton text={props.expected} label="Copy the name" />
      </p>
      <span className="relative">
        <input
          type="text"
          data-first-focus=""
          aria-label={props.ariaLabel ?? "Type the matter name to confirm"}
          aria-describedby={id}
          autoComplete="off"
          spellCheck={false}
          value={props.typed}
          onChange={(event) => props.onChange(event.target.value)}
          className={`h-9 pr-9 ${INPUT} ${isTyped ? "border-success!" : ""}`}
        />
        {isTyped && (
          <Check aria-hidden="true" className="icon icon-sm absolute top-1/2 right-3 -translate-y-1/2 text-success" />
        )}
        <span role="status" className="sr-only">
          {isTyped && "The name matches."}
        </span>
      </span>
    </div>
  );
}
