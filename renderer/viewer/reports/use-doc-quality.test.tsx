// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { getFunctionName } from "convex/server";
import { expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { noteUnsentWords } from "../../editor/sync/open-drafts";
import { qualityChip } from "./doc-quality";
import { useCitationSummary } from "./use-citation-summary";
import { useDocQuality } from "./use-doc-quality";

const answers: Record<string, unknown> = {
  "docQuality:getForDocument": { lintVerdict: { pass: true, rules: [] }, isEditedSince: false },
  "citationReport:getForDocument": {
    placeholderCount: 0,
    recordCites: [],
    legalCites: [{ raw: "347 U.S. 483", status: "verified" }],
  },
  "corpusCiteChecks:getForDocument": [],
};
vi.mock("convex/react", async (original) => ({
  ...(await original<typeof import("convex/react")>()),
  useQuery: (query: Parameters<typeof getFunctionName>[0]) => answers[getFunctionName(query)],
}));

test("words that don't reach the backend are called unchecked, their citations too, until they do", () => {
  const draft = "draft" as Id<"documents">;
  const { result } = renderHook(() => ({
    layout: qualityChip(useDocQuality(draft) ?? null).tone,
    citations: useCitationSummary(draft).recheck,
  }));
  const checked = { layout: "green", citations: "current" };
  expect(result.current).toEqual(checked);
  let takeBack = () => {};
  act(() => {
    takeBack = noteUnsentWords(draft);
  });
  expect(result.current).toEqual({ layout: "grey", citations: "edited" });
  act(() => takeBack());
  expect(result.current).toEqual(checked);
});

test("once people have written in a draft, only what has to be mended is still said of its citations", () => {
  const draft = "draft" as Id<"documents">;
  const proseQuotes = [
    { quote: "rent is due", status: "verified" },
    { quote: "rent is never due", status: "not_found" },
  ];
  const report = answers["citationReport:getForDocument"] as object;
  answers["citationReport:getForDocument"] = { ...report, proseQuotes };
  const { result } = renderHook(() => useCitationSummary(draft));
  const line = () => result.current.summary.segments.map(({ text }) => text).join(" · ");
  expect(line()).toBe("1 authority ✓ · 1 quote ✓ · 1 quote ✗");
  act(() => void noteUnsentWords(draft));
  expect(line()).toBe("1 quote ✗ · edited since the check");
  expect(result.current.summary.label).toBe("1 to fix · edited since the check");
});
