/** Court records for tests, with only what matters to each. */
import { chooseRender } from "./choose-typeface";
import type { CourtFormatRecord } from "./record";

/**
 * The rules replace defaults one whole field at a time: passing margins of { left: 1.5 } also
 * drops the default { all: 1 }. An explicit null replaces a default too.
 */
export function courtRecord(rules: Partial<CourtFormatRecord> = {}): CourtFormatRecord {
  const record = {
    id: "xx-trial",
    jurisdiction: "xx",
    court: "Trial Court",
    level: "trial",
    source: "registry" as const,
    coverage: "specified",
    typeface: { allowed: "any" as const },
    minSizePt: 12,
    maxSizePt: null,
    footnoteMinSizePt: null,
    lineSpacing: "double",
    margins: { all: 1 },
    paperSize: "letter",
    governingRule: { key: "r-1", display: "Trial R. 1" },
    rules: [],
    basis: {},
    certificateOfCompliance: null,
    limits: [],
    noLengthLimit: [],
    unresolved: [],
    unresolvedItems: [],
    stale: false,
    staleDetail: null,
    pageRulesSilent: [],
    pageRules: null,
    effectiveFrom: null,
    resolvedAt: "2026-09-30T00:00:00.000Z",
    ...rules,
  };
  // The render is chosen from the merged record, so it follows the overrides. The record is spread
  // last, so a render given in the rules wins over the chosen one.
  return { render: chooseRender(record), ...record };
}
