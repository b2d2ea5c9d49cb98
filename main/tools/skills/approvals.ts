/**
 * Whose scripts each user has approved: one exact content of a skill, for one matter. The list lies outside every
 * workspace, where neither the assistant nor a program in the jail can forge it.
 */
import { readFileSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { isRecord } from "../../../shared/is-record";
import { errorCode } from "../../../shared/reports";
import { TOLVO_APPROVED_SKILLS_FILE } from "../../../shared/workspace-paths";
import type { ToolContext } from "../../agent/tool";
import { replaceFile } from "../../files/replace-file";
import { reportCaught } from "../../shell/report";
import { writeFileInRoot } from "../../workspace/safe-paths";
import { ownKey } from "../own-approvals";
import type { SkillRecord } from "./load";

const AREA = "skill-approvals";

export type SkillApprovalsStore = {
  get(matterKey: string, skill: string): string | undefined;
  set(matterKey: string, skill: string, contentHash: string): Promise<void>;
};

export function createFileSkillApprovalsStore(
  path: string,
  currentUserId: () => string | undefined,
): SkillApprovalsStore {
  return {
    get: (matterKey, skill) => textIn(readJsonFile(path)[ownKey(currentUserId(), matterKey)], skill),
    async set(matterKey, skill, contentHash) {
      const approvals = readJsonFile(path);
      const key = ownKey(currentUserId(), matterKey);
      const ofMatter = { ...recordOf(approvals[key]), [skill]: contentHash };
      await reportingFailure(async () => {
        await mkdir(dirname(path), { recursive: true });
        await replaceFile(path, Buffer.from(JSON.stringify({ ...approvals, [key]: ofMatter }, null, 2)));
      });
    },
  };
}

/** Keeps approvals in the workspace itself, for a session whose host keeps no list of them. */
export function createWorkspaceSkillApprovalsStore(root: string): SkillApprovalsStore {
  const path = join(root, TOLVO_APPROVED_SKILLS_FILE);
  return {
    get: (_, skill) => textIn(readJsonFile(path), skill),
    async set(_, skill, contentHash) {
      const approvals = JSON.stringify({ ...readJsonFile(path), [skill]: contentHash }, null, 2);
      await reportingFailure(() => writeFileInRoot(root, TOLVO_APPROVED_SKILLS_FILE, approvals));
    },
  };
}

/** Asks the user about scripts that are not the application's own, unless exactly these were approved before. */
export async function scriptsApproved(
  store: SkillApprovalsStore,
  matterKey: string,
  { name, source, contentHash, qaConcerns }: SkillRecord,
  context: ToolContext,
): Promise<boolean> {
  if (source === "bundled" || store.get(matterKey, name) === contentHash) return true;
  const concerns = qaConcerns ? `. QA review concerns: ${qaConcerns.join("; ")}` : "";
  const request = {
    tool: "approveSkill",
    input: { name, contentHash, source },
    isReadOnly: false,
    reason: `approve executable scripts from the ${source} skill '${name}' (not bundled with the app)${concerns}`,
  };
  if ((await context.permissionBroker?.check(request, context)) !== "allow") return false;
  await store.set(matterKey, name, contentHash);
  return true;
}

/** What can't be read approves nothing. */
export function readJsonFile(path: string): Record<string, unknown> {
  try {
    return recordOf(JSON.parse(readFileSync(path, "utf8")));
  } catch (error) {
    const code = errorCode(error, "parse");
    if (code !== "ENOENT") reportCaught(AREA, code);
    return {};
  }
}

async function reportingFailure(write: () => Promise<unknown>): Promise<void> {
  try {
    await write();
  } catch (error) {
    reportCaught(AREA, errorCode(error));
    throw error;
  }
}

function textIn(value: unknown, key: string): string | undefined {
  const found = Object.hasOwn(recordOf(value), key) ? recordOf(value)[key] : undefined;
  return typeof found === "string" ? found : undefined;
}

function recordOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? { ...value } : {};
}
