/*
 * Shows a notice that opens while `from` is set and offers a way back and a way to stop the
 * switching. The last origin is kept in a ref, so `from` alone decides whether the band is open,
 * while the ref decides what it says.
 */
import { useRef } from "react";
import { Collapse, PaneBand, PlainButton } from "../kit";

export type Origin = { documentId: string; filename?: string | undefined };

type SwitchedHereNoticeProps = {
  from: Origin | undefined;
  onGoBack?: ((documentId: string) => void) | undefined;
  onStop?: (() => void) | undefined;
};

/** Says that the assistant's draft took the place of what was being read, and leads back. */
export function SwitchedHereNotice({ from, onGoBack, onStop }: SwitchedHereNoticeProps) {
  const held = useRef(from); // Its words stay while it closes.
  // Written during rendering, so a new origin shows in the same pass. Once `from` is undefined the
  // ref keeps the old one, and Go back still has its document id.
  if (from) held.current = from;
  const shown = held.current;
  return (
    <Collapse open={from !== undefined}>
      {shown && (
        <PaneBand
          title={
            <span className="font-normal text-soft">
              Tolvo switched you to the draft it is working on
              {shown.filename && (
                <>
                  {" "}
                  (you were reading <strong>{shown.filename}</strong>)
                </>
              )}
              , because you chose Always switch.
            </span>
          }
          actions={
            <>
              <PlainButton size="sm" onClick={() => onGoBack?.(shown.documentId)}>
                Go back
              </PlainButton>
              <PlainButton size="sm" onClick={onStop}>
                Stop switching
              </PlainButton>
            </>
          }
        />
      )}
    </Collapse>
  );
}
