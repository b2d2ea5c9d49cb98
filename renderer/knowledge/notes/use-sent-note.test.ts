// @vitest-environment happy-dom
import { renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { useSentNote } from "./use-sent-note";

const TEXT = "The roofer can testify in March.";
const onArrived = vi.fn();
/**
 * Without notes the hook sees undefined, as it does while the list is still loading. Each visit
 * mounts a new composer on the same draft key.
 */
const visit = (notes?: string[], text = TEXT) =>
  renderHook((props) => useSentNote({ draftKey: "note", text, isSaving: false, onArrived, ...props }), {
    initialProps: { notes },
  });

test("a note that arrives after its page was left leaves the draft, and one that doesn't stays", () => {
  const first = visit([]);
  first.result.current.begin(TEXT);
  first.unmount();
  // The save succeeds after unmounting, so the mark must outlive the first visit for the second to
  // find.
  first.result.current.end(true);
  const second = visit();
  second.rerender({ notes: ["Another"] });
  expect(onArrived).not.toHaveBeenCalled();
  second.rerender({ notes: [TEXT, "Another"] });
  expect(onArrived).toHaveBeenCalledOnce();
  second.unmount();

  // Refused, and typed again later: the words are a draft like any other.
  const third = visit([]);
  third.result.current.begin(TEXT);
  third.unmount();
  // A refusal clears the mark even on a page already left, so the matching note below doesn't
  // count as an arrival.
  third.result.current.end(false);
  visit([TEXT]);
  expect(onArrived).toHaveBeenCalledOnce();
});
