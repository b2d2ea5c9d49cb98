// @vitest-environment happy-dom
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import type { UploadRow } from "../uploads";
import { InFlightDrawer } from "./in-flight-drawer";

// Each case renders a drawer of its own, and one left behind could be found by the next case.
afterEach(cleanup);

/**
 * The defaults make a finished upload, so a case names only what differs from that.
 */
const row = (id: string, more: Partial<UploadRow>): UploadRow => ({
  id,
  matterId: "matter" as Id<"projects">,
  filename: `${id}.txt`,
  sizeBytes: 1,
  progress: 0,
  status: "done",
  ...more,
});
/**
 * Both cases pass this row, which keeps the drawer from being empty; the title then depends on the
 * uploads alone.
 */
const skipped = row("Lease", { notice: true, info: "Already on file." });

test.each([
  ["what wasn't added", [row("Note", { notice: true, status: "error", error: "It is empty." })], "Not added", null],
  ["what is on its way", [row("Note", { status: "uploading" })], "Still processing", /^Uploading or reading text/],
])("the drawer tells of %s", (_case, uploads, title, line) => {
  render(
    <InFlightDrawer
      open
      onClose={() => {}}
      uploads={uploads}
      ingesting={[]}
      skipped={[skipped]}
      progress={new Map()}
    />,
  );
  screen.getByRole("dialog", { name: title });
  // The pattern would also find "Nothing in flight.", so a null expectation proves that neither
  // sentence is shown.
  expect(screen.queryByText(/in flight|^Uploading or/)?.textContent ?? null).toEqual(
    line && expect.stringMatching(line),
  );
});
