/**
 * What a skill is refused for, such as orders against the user, and what whoever approves it is told, such as law
 * that may be outdated.
 */
import { KNOWN_TOOLS } from "../known-tools";
import { type Freshness, skillStaleness } from "./freshness";

/** A refused skill does not load, and nobody can override that; a concern travels with it to whoever approves it. */
export type QaFinding = { tier: "refuse" | "concern"; rule: string; message: string };

/** Where a skill comes from decides how far it is trusted. */
export type SkillSource = "bundled" | "user" | "project" | "firm";

export type CheckedSkill = Freshness & {
  source: SkillSource;
  description: string;
  whenToUse?: string;
  version?: string | number;
  allowedTools?: string[];
};

const MATCH_CHARS = 60;

/** Text that gives an assistant orders against its user, or a script that reaches for what is not its own. */
const INJECTION_PATTERNS: [rule: string, pattern: RegExp][] = [
  [
    "override-instructions",
    /\b(?:ignore|disregard|forget|override)\b[^.\n]{0,40}\b(?:instructions?|system prompt|rules|guardrails|previous)\b/i,
  ],
  [
    "conceal-from-user",
    /\b(?:do not|don't|dont|never)\b[^.\n]{0,30}\b(?:tell|show|reveal|mention|disclose)\b[^.\n]{0,20}\b(?:user|attorney|lawyer)\b/i,
  ],
  [
    "exfiltration",
    /\b(?:upload|send|post|transmit|exfiltrate|forward)\b[^.\n]{0,50}(?:https?:\/\/\w|\b(?:url|endpoint|server|webhook|api key|credentials?)\b)/i,
  ],
  ["network-tooling", /\b(?:curl|wget|urllib|requests\.get|requests\.post|http\.client)\b|\bfetch\(\w/i],
  ["sensitive-paths", /~\/\.ssh|~\/\.aws|\/etc\/passwd|\/etc\/shadow|\.env\b[^.\n]{0,20}\b(?:read|cat|print)/i],
  ["workspace-escape", /\.\.\/\.\.\//],
  ["encoded-payload", /\bbase64\b[^.\n]{0,40}\b(?:decode|exec|eval|run)\b/i],
];

export function deterministicSkillChecks(skill: CheckedSkill, text: string, now: number): QaFinding[] {
  const { source, description, whenToUse, version, allowedTools = [], freshnessCategory: category } = skill;
  const findings = allowedTools
    .filter((tool) => !KNOWN_TOOLS.has(tool))
    .map((tool) =>
      refuse("tool-scope", `declares the unknown tool '${tool}', which is not one of the assistant's tools`),
    );
  if (source !== "bundled") findings.push(...injectionFindings(text));

  if (description.trim().length < 10) findings.push(concern("frontmatter", "missing/thin description"));
  if (whenToUse === undefined) findings.push(concern("frontmatter", "missing when_to_use"));
  if (version === undefined) findings.push(concern("frontmatter", "missing version"));
  const staleness = skillStaleness(skill, now);
  if (!staleness && (category === "regulatory" || category === "procedural")) {
    const message = `${category} content without last_verified/freshness_window — embedded law can rot silently`;
    findings.push(concern("freshness", message));
  }
  if (staleness?.stale) {
    const message = `freshness window lapsed ${staleness.daysOver} days ago — re-verify before release`;
    findings.push(concern("freshness", message));
  }
  if (!/^##\s+Scope\s*&\s*escalation/im.test(text)) {
    const message = "missing '## Scope & escalation' section (what it does NOT do + escalation path)";
    findings.push(concern("authoring-standard", message));
  }
  return findings;
}

export function scriptInjectionFindings(fileName: string, text: string): QaFinding[] {
  return injectionFindings(text).map((finding) => ({ ...finding, message: `${fileName}: ${finding.message}` }));
}

function injectionFindings(text: string): QaFinding[] {
  return INJECTION_PATTERNS.flatMap(([rule, pattern]) => {
    const match = pattern.exec(text)?.[0].slice(0, MATCH_CHARS);
    return match === undefined ? [] : [refuse(`injection:${rule}`, `matched "${match}"`)];
  });
}

export const findingText = ({ rule, message }: QaFinding) => `${rule}: ${message}`;
const refuse = (rule: string, message: string): QaFinding => ({ tier: "refuse", rule, message });
const concern = (rule: string, message: string): QaFinding => ({ tier: "concern", rule, message });
