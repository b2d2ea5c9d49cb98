/** Gives a court's built-in format rules when the registry can't be reached, with the warning to verify them. */
import { chooseRender } from "./choose-typeface";
import { PRESETS } from "./preset-rows";
import { type CourtFormatRecord, canonicalCourtId } from "./record";

export const PRESET_COURT_IDS: readonly string[] = PRESETS.map(({ id }) => id);

/**
 * Goes into `unresolved` without a row in `unresolvedItems` to say what it bears on. The readiness
 * check takes such a question as open for the whole page, which keeps a built-in record from
 * passing as ready.
 */
const SERVED_FROM_PRESET =
  "Served from the built-in preset because the format registry was not reachable — verify against the rule before certifying.";

export function presetCourtFormat(
  courtId: string,
  resolvedAt = new Date().toISOString(),
): CourtFormatRecord | undefined {
  // Older names are translated before the search, so "fl-appellate" looks for the row "fl-dca".
  const preset = PRESETS.find(({ id }) => id === canonicalCourtId(courtId));
  if (!preset) return undefined;
  const { certificate, rules, maxSizePt = null, ...rest } = preset;
  // `render` is worked out from these finished fields, so it is added last. `rest` comes first,
  // which lets the fixed values below win over a row's own.
  const record = {
    ...rest,
    source: "preset" as const,
    coverage: "specified",
    maxSizePt,
    margins: { all: 1 },
    paperSize: "letter",
    rules: rules ?? [preset.governingRule],
    certificateOfCompliance: certificate ?? null,
    limits: [],
    noLengthLimit: [],
    unresolved: [SERVED_FROM_PRESET],
    unresolvedItems: [],
    stale: false,
    staleDetail: null,
    pageRulesSilent: [],
    pageRules: null,
    effectiveFrom: null,
    resolvedAt,
  };
  return { ...record, render: chooseRender(record) };
}
