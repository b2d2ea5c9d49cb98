/** Which kind of paper a skill has made: whatever its run leaves in the matter's generated files is marked with it. */
import type { ReportError } from "../../../shared/reports";
import { changedFiles, type GeneratedSnapshot } from "../roots";
import type { KeyedJsonStore } from "../stores/keyed-json";

/** Older entries are the document type alone. */
export type DocTypes = Record<string, string | { docType: string; skill: string }>;
export type SkillRecord = { name: string; docType?: string };
type RunOptions = { command: string; args?: readonly string[]; cwd?: string };

/**
 * Takes the name of the folder right below .tolvo/skills, with either kind of slash: "python3
 * .tolvo/skills/memo/build.py" gives "memo".
 */
const SKILL_FOLDER = /(?:^|[\\/\s"'=])\.tolvo[\\/]skills[\\/]([A-Za-z0-9_-]+)[\\/]/;

export function createDocTypes({
  store,
  snapshot,
  reportError,
}: {
  store: KeyedJsonStore<DocTypes>;
  snapshot: (matterId: string) => GeneratedSnapshot;
  reportError: ReportError;
}) {
  const entryFor = async (matterId: string, path: string) => (await store.load(matterId))[path];

  // Compares the generated files with the snapshot from before the run and marks those that
  // differ. The loaded record is the store's shared object, so it is changed in place and then
  // saved.
  async function credit(matterId: string, before: GeneratedSnapshot, docType: string, skill: string): Promise<void> {
    const types = await store.load(matterId);
    // An older entry, which is only a string, counts as news and is replaced by one that also
    // names the skill. Entries that already say the same cause no save.
    const isNews = (path: string) => {
      const entry = types[path];
      return typeof entry !== "object" || entry.docType !== docType || entry.skill !== skill;
    };
    const made = [...changedFiles(snapshot(matterId), before).keys()].filter(isNews);
    for (const path of made) types[path] = { docType, skill };
    if (made.length > 0) await store.save(matterId, types);
  }

  return {
    /** The same runner, which also notes what the skills of the session make. */
    withAttribution:
      <Options extends RunOptions, Result>(
        matterId: string,
        skills: readonly SkillRecord[],
        run: (options: Options) => Promise<Result>,
      ) =>
      async (options: Options): Promise<Result> => {
        const name = skillOfRun(options);
        const skill = skills.find((candidate) => candidate.name === name);
        // A run of no known skill, or of one without a document type, goes straight through,
        // without the cost of a snapshot.
        if (!skill?.docType) return run(options);
        let before: GeneratedSnapshot;
        try {
          before = snapshot(matterId);
        } catch (error) {
          // Marking must not stop the work: without a snapshot the run still takes place, only
          // unmarked.
          reportError("doctype-attribution", error);
          return run(options);
        }
        // Outside both try blocks, so a failure of the run itself reaches the caller and nothing
        // is credited.
        const result = await run(options);
        try {
          await credit(matterId, before, skill.docType, skill.name);
        } catch (error) {
          console.warn(`[docType] attribution failed for skill '${skill.name}':`, error);
          reportError("doctype-attribution", error);
        }
        return result;
      },

    async docTypeFor(matterId: string, path: string): Promise<string | undefined> {
      const entry = await entryFor(matterId, path);
      // An older entry is itself the type; skillFor has no answer for it.
      return typeof entry === "object" ? entry.docType : entry;
    },

    async skillFor(matterId: string, path: string): Promise<string | undefined> {
      const entry = await entryFor(matterId, path);
      return typeof entry === "object" ? entry.skill : undefined;
    },

    async forget(matterId: string, path: string): Promise<void> {
      try {
        const types = await store.load(matterId);
        if (!(path in types)) return;
        delete types[path];
        await store.save(matterId, types);
      } catch (error) {
        console.warn(`[docType] failed to drop mapping for ${path}:`, error);
      }
    },
  };
}

function skillOfRun({ command, args = [], cwd = "" }: RunOptions): string | undefined {
  // The first match wins, so a skill named in the command goes before one named in the arguments
  // or the working folder.
  for (const text of [command, ...args, cwd]) {
    const name = SKILL_FOLDER.exec(text)?.[1];
    if (name) return name;
  }
  return undefined;
}
