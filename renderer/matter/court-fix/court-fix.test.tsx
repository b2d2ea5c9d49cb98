// @vitest-environment happy-dom
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { GeneratedFileEntry } from "../../../bridge/records";
import { CourtFormatFixHost } from "./fix-host";
import { courtFormatOffers, createOfferStore } from "./offers";

// Kept versions are stored in localStorage and would otherwise hide offers in a later test.
beforeEach(() => localStorage.clear());
afterEach(cleanup);

const findings = (fixable: string[], remaining: string[] = []) => ({
  courtFormat: { courtId: "dc", checkedAgainst: "the court's rules", violations: [], fixable, remaining },
});
/**
 * The extra fields are spread last so they can replace the defaults. A new modified value makes a
 * new version, because the version key is built from matter, path, size and modified.
 */
const filing = (name: string, fixable: string[], more = {}): GeneratedFileEntry =>
  ({
    relativePath: name,
    fileName: name,
    fileSize: 5,
    modified: "1",
    reviewFlags: findings(fixable),
    ...more,
  }) as never;

test("filings wait for the assistant, and are offered one after the other", () => {
  const store = createOfferStore();
  // This flag marks the whole matter as busy. The next save comes without it but does not lift the
  // mark, so both offers wait for turnSettled.
  store.noteSaved("m", filing("a.docx", ["Margins"], { agentTurnRunning: true }));
  store.noteSaved("m", filing("b.docx", ["Margins"]));
  expect(store.currentOffer("m")).toBeUndefined();
  store.turnSettled("m");
  const first = store.currentOffer("m");
  expect(first?.fileName).toBe("a.docx");
  if (first) store.settleOffer(first);
  expect(store.currentOffer("m")?.fileName).toBe("b.docx");
  // A save without a format violation takes the waiting offer away.
  store.noteSaved("m", filing("b.docx", [], { reviewFlags: {} }));
  expect(store.currentOffer("m")).toBeUndefined();
});

test("a version that was kept is never offered again, a changed one is", () => {
  const store = createOfferStore();
  const offerOf = (file: GeneratedFileEntry) => {
    store.noteSaved("m", file);
    return store.currentOffer("m");
  };
  const offer = offerOf(filing("a.docx", ["Margins"]));
  if (offer) store.keepAsIs(offer);
  expect(offerOf(filing("a.docx", ["Margins"]))).toBeUndefined();
  const changed = offerOf(filing("a.docx", ["Margins"], { modified: "2" }));
  expect(changed).toBeDefined();

  // The file as the fix has written it: what is left needs the user, who has just been told.
  if (changed) store.markFixed(changed);
  if (changed) store.settleOffer(changed);
  // The mark left by markFixed is used up by this save, and as nothing fixable is left, no offer
  // is made. The next version finds no mark and is offered.
  expect(offerOf(filing("a.docx", [], { modified: "3" }))).toBeUndefined();
  expect(offerOf(filing("a.docx", [], { modified: "4" }))).toBeDefined();
});

test("a file that is open elsewhere can be fixed once it is closed", async () => {
  vi.useFakeTimers();
  const conformCourtFormat = vi
    .fn()
    .mockResolvedValueOnce({ ok: false, reason: "file-in-use", remaining: [] })
    .mockResolvedValueOnce({ ok: true, fixed: ["Margins"], remaining: [] });
  vi.stubGlobal("api", { workspace: { conformCourtFormat } });
  // The host reads the shared store, so a store made for this test alone would not reach it.
  courtFormatOffers.noteSaved("m", filing("a.docx", ["Margins"]));
  render(<CourtFormatFixHost matterId="m" />);
  // The async act lets the mocked answer and the state changes after it settle before the next
  // look at the screen.
  const fix = () => act(async () => screen.getByRole("button", { name: "Fix to court rules" }).click());

  await fix();
  expect(screen.getByRole("alert").textContent).toContain("Close it in Word, then try again.");
  await fix();
  // The repaired file is saved while the dialog still shows its success. The offer must survive
  // this, or the "Fixed ✓" button would be gone.
  act(() => courtFormatOffers.noteSaved("m", filing("a.docx", [], { modified: "2", reviewFlags: {} })));
  screen.getByRole("button", { name: "Fixed ✓" });
  // The first step runs out the time the success is shown, and the second gives the closing its
  // time.
  await act(() => vi.advanceTimersByTimeAsync(1200));
  await act(() => vi.advanceTimersByTimeAsync(150));
  expect(screen.queryByRole("dialog")).toBeNull();
  vi.useRealTimers();
});

// A matter id of its own keeps offers from the test before out of this one, as both use the shared
// store.
test("a saved filing is not asked about while somebody types, one that was pressed for is", () => {
  vi.useFakeTimers();
  window.dispatchEvent(new KeyboardEvent("keydown", { key: "a" }));
  courtFormatOffers.noteSaved("typing", filing("a.docx", ["Margins"]));
  const { unmount } = render(<CourtFormatFixHost matterId="typing" />);
  expect(screen.queryByRole("dialog")).toBeNull();
  const offer = courtFormatOffers.currentOffer("typing");
  // The same offer is put back with isAsked set, which lets it through despite the recent key
  // press.
  if (offer) act(() => courtFormatOffers.requestOffer({ ...offer, isAsked: true }));
  screen.getByRole("dialog");
  unmount();
  vi.useRealTimers();
});
