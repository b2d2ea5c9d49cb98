/** Brings a firm's own skills and its letterhead to this computer, where the skills and the letters find them. */
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { ConvexHttpClient } from "convex/browser";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { ReportError } from "../../../shared/reports";
import { exists } from "../../workspace/safe-paths";

export type LetterheadSync = { filePath: string; tokens: string[]; exemplarBodyText: string };
type LetterheadMeta = { contentHash: string; tokens: string[]; exemplarBodyText: string };

type AsUser = <Answer>(job: (client: ConvexHttpClient) => Promise<Answer>) => Promise<Answer | undefined>;

export function createFirmFiles({
  home,
  asUser,
  download,
  reportError,
}: {
  /** The user's home folder. */
  home: string;
  asUser: AsUser;
  /** Fetches an address of the storage into a file, which appears only when it is whole. */
  download: (url: string, path: string) => Promise<unknown>;
  reportError: ReportError;
}) {
  const running = new Map<string, Promise<unknown>>();
  /** Two sessions that start at once must not clear a folder under each other's hands. */
  async function inTurn<Answer>(folder: string, work: () => Promise<Answer>): Promise<Answer> {
    const before = running.get(folder);
    const mine = (async () => {
      await before?.catch(() => undefined);
      return work();
    })();
    running.set(folder, mine);
    try {
      return await mine;
    } finally {
      if (running.get(folder) === mine) running.delete(folder);
    }
  }

  async function updateSkills(organizationId: string, folder: string): Promise<string | undefined> {
    const skills = await asUser((client) => client.query(api.firmSkills.listEnabledForFirm, { organizationId }));
    if (!skills) return undefined;
    await rm(folder, { recursive: true, force: true });
    for (const { name, skillMdText } of skills) {
      const skillFolder = name.replace(/[^a-z0-9-]/g, "");
      if (!skillFolder) continue;
      await mkdir(join(folder, skillFolder), { recursive: true });
      await writeFile(join(folder, skillFolder, "SKILL.md"), skillMdText);
    }
    return folder;
  }

  async function updateLetterhead(organizationId: string, folder: string): Promise<LetterheadSync | undefined> {
    const found = await asUser(async (client) => ({
      row: await client.query(api.letterhead.getForFirm, { organizationId }),
    }));
    if (!found) return undefined;
    if (!found.row?.enabled) {
      await rm(folder, { recursive: true, force: true });
      return undefined;
    }
    const { contentHash, detectedTokens, exemplarBodyText } = found.row;
    const tokens = detectedTokens.flatMap(({ key, raw }) => (key ? [raw] : []));
    const filePath = join(folder, "letterhead.docx");
    const metaPath = join(folder, "meta.json");
    if ((await readMeta(metaPath))?.contentHash !== contentHash || !(await exists(filePath))) {
      const grant = await asUser((client) =>
        client.action(api.letterheadNode.requestDownloadUrl, { organizationId: organizationId as Id<"organizations"> }),
      );
      if (!grant) return undefined;
      await download(grant.downloadUrl, filePath);
    }
    await mkdir(folder, { recursive: true });
    // Written after the file: the hash then always describes one that is whole.
    await writeFile(metaPath, JSON.stringify({ contentHash, tokens, exemplarBodyText } satisfies LetterheadMeta));
    return { filePath, tokens, exemplarBodyText };
  }

  const sync = async <Answer>(
    kind: string[],
    organizationId: string | undefined,
    work: (organizationId: string, folder: string) => Promise<Answer>,
    onFailure: (error: unknown) => void,
  ): Promise<Answer | undefined> => {
    // One folder name: these folders are removed with everything in them.
    const name = organizationId?.replace(/[^A-Za-z0-9_-]/g, "");
    if (!organizationId || !name) return undefined;
    const folder = join(home, ".tolvo", ...kind, name);
    try {
      return await inTurn(folder, () => work(organizationId, folder));
    } catch (error) {
      onFailure(error);
      return undefined;
    }
  };

  return {
    /** The folder of the firm's enabled skills. */
    syncFirmSkills: (organizationId: string | undefined) =>
      sync(["skills", "firm"], organizationId, updateSkills, (error) => {
        console.warn("[skills] firm-skill sync failed:", error);
        reportError("firm-skills-sync", error);
      }),

    syncFirmLetterhead: (organizationId: string | undefined) =>
      sync(["letterhead"], organizationId, updateLetterhead, (error) => {
        console.warn("[letterhead] sync failed (letters keep house style):", error);
        reportError("letterhead-sync", error);
      }),
  };
}

async function readMeta(path: string): Promise<Partial<LetterheadMeta> | undefined> {
  try {
    return JSON.parse(await readFile(path, "utf8")) ?? undefined;
  } catch {
    return undefined; // missing or damaged: the file is fetched again
  }
}
