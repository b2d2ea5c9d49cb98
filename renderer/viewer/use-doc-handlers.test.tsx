// @vitest-environment happy-dom
import { renderHook } from "@testing-library/react";
import { getFunctionName } from "convex/server";
import { beforeEach, expect, test, vi } from "vitest";
import type { Id } from "../../backend/_generated/dataModel";
import { PlatformProvider, type WorkspacePlatform } from "../platform/platform";

/**
 * Answers by function name, such as "storage:requestRenditionUrl". A function without an entry
 * gives undefined.
 */
const server: Record<string, (args: object) => Promise<unknown>> = {};
const call = (named: Parameters<typeof getFunctionName>[0]) => (args: object) => server[getFunctionName(named)]?.(args);
vi.mock("convex/react", () => ({ useAction: call, useMutation: call }));
/**
 * Vitest moves vi.mock above the imports, while its factory needs call. Loading the hook only here
 * lets the factory run after call is set.
 */
const { useDocHandlers } = await import("./use-doc-handlers");

beforeEach(() => void vi.useFakeTimers());

// The number is how many looks find no copy: with 3 the fourth succeeds, while 99 is more than the
// hook ever makes.
test.each([
  ["is saved as soon as it is there", 3, "pending", "https://copy.test"],
  ["that takes long is fetched with another press", 99, "pending", "try again in a few seconds"],
  ["that can't be made is waited for by nobody", 99, "unavailable", "can't be converted"],
])("a PDF copy %s", async (_, readyAfter, status, outcome) => {
  const saveFileAs = vi.fn(async () => ({ canceled: false }));
  let looks = 0;
  server["storage:requestRenditionUrl"] = async () =>
    ++looks > readyAfter ? { downloadUrl: "https://copy.test" } : {};
  server["intake/docxRender:requestRendition"] = async () => status;
  const platform = { saveFileAs } as unknown as WorkspacePlatform;
  const { result } = renderHook(() => useDocHandlers("d" as Id<"documents">, "Motion.docx"), {
    wrapper: ({ children }) => <PlatformProvider platform={platform}>{children}</PlatformProvider>,
  });
  // Success and failure both become a string, so one assertion fits all rows.
  const done = result.current.downloadPdf?.().then(
    () => JSON.stringify(saveFileAs.mock.calls),
    (error: Error) => error.message,
  );
  // The hook waits between looks on faked timers; awaiting done before they run would hang.
  await vi.runAllTimersAsync();
  expect(await done).toContain(outcome);
  if (status === "unavailable") expect(looks).toBe(1);
});
