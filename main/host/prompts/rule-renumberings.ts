/** Court rules whose numbers have changed: lawyers and models go on citing the old ones for years. */

export const RULE_RENUMBERINGS = [
  {
    jurisdiction: "fl",
    rule: "Fla. R. Crim. P. 3.190",
    from: "3.190(c)(4)",
    to: "3.190(d)(2)",
    subject:
      "sworn motion to dismiss — no material disputed facts and the undisputed facts do not establish a prima facie case of guilt",
    effective: "2026-07-13",
    source: "In re Amendments to Fla. R. Crim. P. 3.190, No. SC2024-0839 (Fla. Oct. 30, 2025)",
  },
] as const;

/** Every row, wherever the matter is heard: firms practice across states. */
export function renderRuleRenumberings(): string {
  // Gives one line per row, such as "former 3.190(c)(4) (…) is now 3.190(d)(2)". The jurisdiction
  // is not printed, as the rule's own name carries it.
  const rows = RULE_RENUMBERINGS.map(
    ({ rule, from, subject, to, effective, source }) =>
      `- ${rule}: former ${from} (${subject}) is now ${to}, effective ${effective} (${source}).`,
  );
  // Without rows the whole section goes, since the text below ends in an announcement of a list.
  if (rows.length === 0) return "";
  // The sample reply and the sample key are fixed text that repeats the Florida row. They do not
  // follow the table, so a change to that row has to be made here too.
  return `RULES OF PROCEDURE GET RENUMBERED: a rule subdivision that the attorney cites is a lead, not a fact. Map it by what it does, and cite the current subdivision. The statute database carries court rules for some jurisdictions (corpus "rules"; \`statuteCoverage\` tells which); there, verify with \`lookupStatute\` and corpus "rules", for example key "crim-3.190" for Fla. R. Crim. P. 3.190. When the attorney used a superseded number, the first line of your reply says so ("3.190(c)(4) was renumbered (d)(2) effective July 13, 2026; this draft uses (d)(2)."). Never draft a filing or memo under a superseded subdivision. Renumberings in effect:
${rows.join("\n")}`;
}
