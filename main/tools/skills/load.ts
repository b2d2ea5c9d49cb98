/** Finds the skills of a session. Those that ship with the application are its code; all others are checked text. */
import { createHash } from "node:crypto";
import { type Dirent, readdirSync, readFileSync } from "node:fs";
import { join, normalize, relative, sep } from "node:path";
import { sanitizePathSegment } from "../../../shared/disk-file-names";
import { DOC_TYPES, type DocType } from "../../../shared/documents/kind-by-filename";
import { errorCode } from "../../../shared/reports";
import { textOrEmpty } from "../../../shared/text/text-or-empty";
import { TOLVO_SKILLS_DIR } from "../../../shared/workspace-paths";
import { reportCaught } from "../../shell/report";
import { FRESHNESS_CATEGORIES, type Freshness, parseFreshnessWindow, parseLastVerified } from "./freshness";
import { type FrontMatter, parseFrontmatter } from "./front-matter";
import { deterministicSkillChecks, findingText, type SkillSource, scriptInjectionFindings } from "./safety-checks";

export const SKILL_FILE = "SKILL.md";
const AREA = "skills-load";

export type SkillRecord = Freshness & {
  name: string;
  displayName: string;
  description: string;
  whenToUse?: string;
  version?: string | number;
  source: SkillSource;
  filePath: string;
  dir: string;
  documentTypes?: FrontMatter[string];
  minDocuments?: FrontMatter[string];
  model?: FrontMatter[string];
  allowedTools?: string[];
  argumentNames?: FrontMatter[string];
  argumentHint?: FrontMatter[string];
  userInvocable: boolean;
  /** Only such skills are listed to the model, and given to it. */
  modelInvocable: boolean;
  /**
   * SHA-256 over the files directly in the folder, `SKILL.md` included. The `useSkill` tool
   * compares it with the disk before it copies scripts, so a change to any of these files after
   * loading shows.
   */
  contentHash: string;
  verifiedAgainst?: string;
  qaConcerns?: string[];
  docType?: DocType;
  /** Skills of the application whose scripts this one's scripts import. */
  uses?: string[];
};

export type SkillFile = { name: string; bytes: Buffer };
export type Warn = (text: string) => void;
export type SkillFolders = { bundled?: string; user?: string; project?: string[]; firm?: string; onWarn?: Warn };

/** Of one name the firm's skill wins over the workspace's, and that over the user's own. */
export function loadSkills({ bundled, user, project = [], firm, onWarn }: SkillFolders): SkillRecord[] {
  const warn = guarded(onWarn);
  const skills = new Map<string, SkillRecord>();
  // Bundled skills go in first, because the loop further down recognises a reserved name by the
  // source of the entry already there. If two bundled folders carry one name, the first in sorted
  // order stays.
  for (const skill of bundled ? scanSkillDir(bundled, "bundled", warn) : []) {
    if (!skills.has(skill.name)) skills.set(skill.name, skill);
  }
  // The order is the precedence: a later `set` replaces an earlier one. The map keeps the place of
  // the first entry, so a firm's "letter" is listed where the user's "letter" stood.
  const others: [string | undefined, SkillSource][] = [
    [user, "user"],
    ...project.map((folder): [string, SkillSource] => [folder, "project"]),
    [firm, "firm"],
  ];
  for (const [folder, source] of others) {
    for (const skill of folder ? scanSkillDir(folder, source, warn) : []) {
      // The key is the name from the header, not the folder's, so renaming the folder does not get
      // a skill past this check.
      if (skills.get(skill.name)?.source === "bundled") {
        warn(
          `Skill '${skill.name}' (${source}, ${skill.dir}) ignored: it reuses a bundled skill's name. Bundled skills cannot be shadowed.`,
        );
      } else skills.set(skill.name, skill);
    }
  }
  return [...skills.values()];
}

export function scanSkillDir(folder: string, source: SkillSource, onWarn?: Warn): SkillRecord[] {
  const warn = guarded(onWarn);
  return foldersIn(folder).flatMap((name) => {
    // Each folder has its own try, so one unreadable skill costs only itself and the rest still
    // load.
    try {
      return readSkill(join(folder, name), name, source, warn) ?? [];
    } catch (error) {
      const code = errorCode(error);
      // A folder that disappears between the listing and the reading is no fault worth a report or
      // a warning.
      if (code === "ENOENT") return [];
      reportCaught(AREA, code);
      warn(`Skill directory '${name}' could not be loaded; skipping it.`);
      return [];
    }
  });
}

/** The skills section of the system prompt. */
export function formatSkillListing(skills: SkillRecord[]): string {
  const lines = skills
    .filter((skill) => skill.modelInvocable)
    .map(({ name, description, whenToUse }) => {
      return `- **${name}**: ${description}${whenToUse ? ` — use when: ${whenToUse}` : ""}`;
    });
  // Without a skill to offer there is no heading either, so the prompt does not announce an empty
  // list.
  if (lines.length === 0) return "";
  return ["## SKILLS", "Invoke a skill with the `useSkill` tool when its task matches:", ...lines].join("\n");
}

/** The regular files directly in a skill's folder, by name. */
export function readSkillFiles(dir: string): SkillFile[] {
  // `isFile` is false for links and subfolders, so what lies behind them is not scanned, hashed or
  // copied.
  const names = readdirSync(dir, { withFileTypes: true }).flatMap((entry) => (entry.isFile() ? entry.name : []));
  // The order in which a folder is read is not guaranteed, and the hash depends on it. Without the
  // sort, unchanged files could look changed.
  return names.sort().map((name) => ({ name, bytes: readFileSync(join(dir, name)) }));
}

export function skillContentHash(files: SkillFile[]): string {
  const hash = createHash("sha256");
  // Name and length stand before the bytes, so that the borders between files count: a file "a"
  // holding "xy" enters as a, NUL, 2, NUL, xy. Plain joining would let text move from one file to
  // the next unnoticed.
  for (const { name, bytes } of files) hash.update(`${name}\0${bytes.length}\0`).update(bytes);
  return hash.digest("hex");
}

function readSkill(dir: string, folderName: string, source: SkillSource, warn: Warn): SkillRecord | undefined {
  const files = readSkillFiles(dir);
  const text = files.find((file) => file.name === SKILL_FILE)?.bytes.toString();
  // A folder without a `SKILL.md` is no skill; the scan drops it without a warning.
  if (text === undefined) return undefined;
  const { data } = parseFrontmatter(text);
  const name = textOrEmpty(data.name) || folderName;
  // The name later becomes a folder in the workspace. One that sanitizing would alter, such as
  // "../up", is refused instead of renamed, and this holds for bundled skills too.
  if (sanitizePathSegment(name) !== name) {
    warn(`Skill '${name}' (${source}) REFUSED — its name is not a safe path segment.`);
    return undefined;
  }

  // One reading of the clock serves both the parsing of the dates and the check for staleness, so
  // the two cannot disagree around midnight.
  const now = Date.now();
  // These three are taken out because the record wants them in a narrower type than the header
  // gives; the rest is spread into the record unchanged.
  const { whenToUse, version, verifiedAgainst, ...carried } = carriedFields(data);
  // `allowed-tools: run` counts as a list of one. A number is left out further down, where only an
  // array is kept.
  const allowedTools = typeof data["allowed-tools"] === "string" ? [data["allowed-tools"]] : data["allowed-tools"];
  const checked = {
    source,
    description: String(data.description ?? ""),
    ...(whenToUse !== undefined && { whenToUse: String(whenToUse) }),
    ...(version !== undefined && { version: Array.isArray(version) ? version.join() : version }),
    ...(Array.isArray(allowedTools) && { allowedTools }),
    ...readFreshness(data, name, now, warn),
  };
  const docType = DOC_TYPES.find((type) => type === data.doc_type);
  if (data.doc_type !== undefined && !docType) warn(`Skill '${name}' has an out-of-shape doc_type; ignoring it.`);

  // `SKILL.md` is left out here because `deterministicSkillChecks` already looks through its text,
  // and its findings would otherwise appear twice.
  const scripts = source === "bundled" ? [] : files.filter((file) => file.name !== SKILL_FILE);
  const findings = [
    ...deterministicSkillChecks(checked, text, now),
    ...scripts.flatMap((file) => scriptInjectionFindings(file.name, file.bytes.toString())),
  ];
  const refusals = findings.filter(({ tier }) => tier === "refuse").map(findingText);
  // A bundled skill loads even with a refuse-tier finding, such as a tool that is not known. For
  // any other source one such finding is enough, and all of them go into the warning.
  if (source !== "bundled" && refusals.length > 0) {
    const why = refusals.join("; ");
    warn(`Skill '${name}' (${source}) REFUSED — ${why}. There is no override for refuse-tier findings.`);
    return undefined;
  }
  const qaConcerns = findings.filter(({ tier }) => tier === "concern").map(findingText);
  return {
    name,
    displayName: name,
    ...checked,
    filePath: join(dir, SKILL_FILE),
    dir,
    ...carried,
    userInvocable: data["user-invocable"] !== "false",
    modelInvocable: data["disable-model-invocation"] !== "true",
    contentHash: skillContentHash(files),
    ...(typeof verifiedAgainst === "string" && { verifiedAgainst }),
    ...(qaConcerns.length > 0 && { qaConcerns }),
    ...(docType && { docType }),
    ...(source === "bundled" && Array.isArray(data.uses) && { uses: data.uses }),
  };
}

/**
 * From the field of the record to its key in the header. The fields that `readSkill` does not take
 * out reach the record through its spread, so they must match `SkillRecord`.
 */
const CARRIED = {
  whenToUse: "when_to_use",
  version: "version",
  verifiedAgainst: "verified_against",
  model: "model",
  documentTypes: "document_types",
  minDocuments: "min_documents",
  argumentNames: "arguments",
  argumentHint: "argument-hint",
} as const;

/** Kept as written, for whoever knows what to do with them. */
function carriedFields(data: FrontMatter): Partial<Record<keyof typeof CARRIED, FrontMatter[string]>> {
  return Object.fromEntries(
    Object.entries(CARRIED).flatMap(([field, key]) => (data[key] === undefined ? [] : [[field, data[key]]])),
  );
}

function readFreshness(data: FrontMatter, name: string, now: number, warn: Warn): Freshness {
  const lastVerified = parseLastVerified(data.last_verified, now);
  const freshnessWindowDays = parseFreshnessWindow(data.freshness_window);
  const freshnessCategory = FRESHNESS_CATEGORIES.find((category) => category === data.freshness_category);
  const isOutOfShape =
    (data.last_verified !== undefined && lastVerified === undefined) ||
    (data.freshness_window !== undefined && freshnessWindowDays === undefined) ||
    (typeof data.freshness_category === "string" && freshnessCategory === undefined);
  // One warning covers all three fields, but only the malformed ones are dropped; a good
  // `last_verified` survives a bad window.
  if (isOutOfShape) warn(`Skill '${name}' has out-of-shape freshness fields; ignoring them.`);
  return {
    ...(lastVerified !== undefined && { lastVerified }),
    ...(freshnessWindowDays !== undefined && { freshnessWindowDays }),
    ...(freshnessCategory && { freshnessCategory }),
  };
}

/** Links are no skill folders: they could lead anywhere. */
function foldersIn(folder: string): string[] {
  try {
    const entries: Dirent[] = readdirSync(folder, { withFileTypes: true });
    return entries.flatMap((entry) => (entry.isDirectory() ? entry.name : [])).sort();
  } catch (error) {
    const code = errorCode(error);
    // A missing folder is the ordinary case of somebody without skills. Other errors are reported,
    // and the remaining folders still load.
    if (code !== "ENOENT") reportCaught(AREA, code);
    return [];
  }
}

/** A caller whose warning fails must not lose its skills for it. */
function guarded(onWarn: Warn | undefined): Warn {
  return (text) => {
    try {
      onWarn?.(text);
    } catch {
      reportCaught(AREA, "onwarn-callback-threw");
    }
  };
}

/** Other people's skills lie in the same folder: only a file that is the application's own, byte for byte, counts. */
export const isShippedWith =
  (skills: readonly SkillRecord[]) =>
  (root: string, path: string): boolean => {
    // The path is relative to the workspace: ".tolvo/skills/letter/parts.md" gives "letter" and
    // "parts.md". The skill's folder itself leaves `rest` empty and does not count.
    const [skillName, ...rest] = relative(TOLVO_SKILLS_DIR, normalize(path)).split(sep);
    const skill = skills.find(({ name, source }) => name === skillName && source === "bundled");
    if (!skill || rest.length === 0) return false;
    // `readSkillFiles` does not descend, so a path into a subfolder finds nothing here and is not
    // taken for the application's own.
    const own = readSkillFiles(skill.dir).find(({ name }) => name === rest.join("/"));
    // The workspace's file is read only if the skill has one of that name. Should that read fail,
    // the error goes to the caller.
    return own?.bytes.equals(readFileSync(join(root, path))) ?? false;
  };
