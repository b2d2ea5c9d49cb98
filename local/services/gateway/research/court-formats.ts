/** The local registry of court formats: the built-in presets, and the courts of appeals by the federal rules. */
import { PRESETS, type Preset } from "../../../../shared/legal/court-rules/preset-rows";
import { COURT_ROWS } from "../../../../shared/legal/courts/court-rows";
import { APPEALS_FORMAT } from "./appeals-format";

type Format = { id: string; jurisdiction: string; court: string; level: string | null; coverage?: string };

const FORMATS: Format[] = [
  ...PRESETS.filter(({ id }) => !isOfAppeals(id)).map(ofPreset),
  ...COURT_ROWS.filter(([id]) => isOfAppeals(id)).map(([id, , court]) => ({ ...ofAppeals(id), id, court })),
];

function isOfAppeals(id: string): boolean {
  return id.startsWith("us-cir");
}

function ofPreset({ governingRule, rules = [governingRule], certificate, ...preset }: Preset): Format {
  const hasMargins = preset.basis.margins !== undefined;
  return {
    ...preset,
    coverage: "specified",
    rules,
    governingRuleKey: governingRule.key,
    ...(hasMargins && { margins: { all: 1 } }),
    ...(certificate && {
      certificateOfCompliance: {
        required: certificate.required,
        contents: certificate.contents,
        ...(certificate.rule && { ruleKey: certificate.rule.key }),
      },
    }),
  } as Format;
}

/** What a preset knows of the circuit's own rules stands beside the federal ones. */
function ofAppeals(id: string) {
  const { rules = [], basis = {} } = PRESETS.find((preset) => preset.id === id) ?? {};
  const own = rules.filter(({ key }) => !APPEALS_FORMAT.rules.some((rule) => rule.key === key));
  return { ...APPEALS_FORMAT, rules: [...APPEALS_FORMAT.rules, ...own], basis: { ...basis, ...APPEALS_FORMAT.basis } };
}

/** `key` is "us:us-cir11" for one court, or "us:level:trial" for all of a level. */
export function courtFormats(key: string) {
  const [jurisdiction = "", wanted = "", level = ""] = key.split(":");
  const found = FORMATS.filter((format) =>
    wanted === "level" ? format.jurisdiction === jurisdiction && format.level === level : format.id === wanted,
  );
  if (found.length > 0) return { status: 200, body: { result: found } };
  const known = FORMATS.filter((format) => format.jurisdiction === "us").map(({ id, court }) => `${id} ${court}`);
  const message = `The local format registry carries no record for ${wanted === "level" ? jurisdiction : wanted}. US records: ${known.join(", ")}`;
  return { status: 404, body: { error: { code: "not_carried", message } } };
}
