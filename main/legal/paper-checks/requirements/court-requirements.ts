/** The typography and the parts that courts want, as rows to hold a paper to. */
import type { BriefContents } from "../../../../shared/legal/court-rules/brief-contents";
import { type CourtFontRule, courtFontRule, courtTriggerSource } from "../../../../shared/legal/court-rules/font-rule";
import type { CourtFormatRecord } from "../../../../shared/legal/court-rules/record";
import { COURT_TYPOGRAPHY } from "./court-typography";

/**
 * `check.kind` decides what `courtFailures` does with a row. Font and certificate rows report
 * their own `label` and `message`; a contents row takes its findings from the brief check, which
 * is why its `message` can stay empty.
 */
export type CourtRow = {
  id: string;
  /** The courts whose papers it governs, and the source of a pattern that finds those papers. */
  court: { ids: readonly string[]; trigger: string };
  label: string;
  message: string;
  check:
    | { kind: "font"; font: CourtFontRule }
    | { kind: "certificate"; banned: readonly string[] }
    | { kind: "contents"; briefs: readonly BriefContents[] };
};

/** A court's live record takes the place of what is built in. */
export function courtRequirementRows(records: readonly CourtFormatRecord[]): CourtRow[] {
  // What is left in `font` after the named fields are taken out is the bare font rule.
  const builtIn = COURT_TYPOGRAPHY.flatMap(({ id, courtIds, trigger, preset, ...font }) => {
    // Just the first id is looked up. A record for "fl-supreme" alone leaves the "fl-appellate"
    // rows as built in and adds rows of its own below.
    const record = records.find((candidate) => candidate.id === courtIds[0]);
    if (!record) return typographyRows(id, { ids: courtIds, trigger }, font, preset);
    const live = courtFontRule(record);
    // The live pattern is added to the built-in one, so papers found by either are held to the
    // live rule. The ids stay as they were: a live "fl-dca" record also governs papers of
    // "fl-supreme".
    const either = `${trigger}|${courtTriggerSource(record)}`;
    // A record that yields no font rule removes the built-in rows and puts nothing in their place.
    return live ? typographyRows(id, { ids: courtIds, trigger: either }, live, record.id) : [];
  });
  // Keeps a record that has already replaced a built-in entry from making a second pair of
  // typography rows.
  const isBuiltIn = (id: string) => COURT_TYPOGRAPHY.some(({ courtIds }) => courtIds[0] === id);
  const others = records.flatMap((record) => {
    const font = isBuiltIn(record.id) ? undefined : courtFontRule(record);
    return font ? typographyRows(record.id, courtOf(record), font, record.id) : [];
  });
  // Goes over all records, those of built-in courts included, because the built-in entries say
  // nothing of a brief's parts.
  const contents = records.flatMap((record): CourtRow[] => {
    const { id, court, briefContents: briefs = [] } = record;
    if (briefs.length === 0) return [];
    const label = `the brief's required parts (${court})`;
    return [
      { id: `${id}-brief-contents`, court: courtOf(record), label, message: "", check: { kind: "contents", briefs } },
    ];
  });
  // The order counts: of findings with the same signature the first is kept, so a built-in id wins
  // over that of a live record with an equal rule.
  return [...builtIn, ...others, ...contents];
}

function courtOf(record: CourtFormatRecord): CourtRow["court"] {
  return { ids: [record.id], trigger: courtTriggerSource(record) };
}

/**
 * Makes two rows from one rule: one for the font the file carries, one for the fonts and sizes its
 * text names.
 */
function typographyRows(id: string, court: CourtRow["court"], font: CourtFontRule, preset: string): CourtRow[] {
  const { rule, bannedInCertificate: banned } = font;
  return [
    {
      id: `${id}-font`,
      court,
      label: `body font: ${rule}`,
      message: `This reads as a filing governed by ${rule} — the file's body font is not compliant. Rebuild with "court_format": "${preset}" in the spec (resolve it with courtFormat first); never certify a font the file does not carry.`,
      check: { kind: "font", font },
    },
    {
      id: `${id}-certificate-font`,
      court,
      label: `the certificate of compliance names a font or size the court doesn't allow (${rule})`,
      message: `The certificate names a font or size the court does not allow (${rule}). State the font the file actually carries — and make that font compliant.`,
      check: { kind: "certificate", banned },
    },
  ];
}
