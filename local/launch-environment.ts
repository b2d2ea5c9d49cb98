/**
 * Where the programs of a local start keep their files and which system programs they use: settings that reach them
 * through their environment.
 */
import { chmodSync, existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";

/** A packaged build ships these; a start from the sources takes the system's. */
export function systemPrograms(): NodeJS.ProcessEnv {
  const programs = {
    TOLVO_RIPGREP_PATH: "/usr/bin/rg",
    TOLVO_SKILL_PYTHON: "/usr/bin/python3",
    TOLVO_SKILL_FFMPEG: "/usr/bin/ffmpeg",
    TOLVO_SKILL_FFPROBE: "/usr/bin/ffprobe",
  };
  return Object.fromEntries(
    Object.entries(programs)
      .map(([variable, path]) => [variable, process.env[variable] ?? path])
      .filter(([, path]) => path && existsSync(path)),
  );
}

/** The environment of a program whose files all lie under the data folder. */
export function homeOf(data: string, name: string): NodeJS.ProcessEnv {
  const home = privateFolder(data, name);
  const { XDG_CONFIG_HOME, XDG_DATA_HOME, XDG_CACHE_HOME, XDG_STATE_HOME, ...rest } = personsHome(data);
  return { ...rest, HOME: home, USERPROFILE: home, APPDATA: home, LOCALAPPDATA: home };
}

/** The environment of the person's own window: their folders, browser and settings, and only passing files in ours. */
export function personsHome(data: string): NodeJS.ProcessEnv {
  const temporary = privateFolder(data, "tmp");
  return { ...process.env, TMPDIR: temporary, TEMP: temporary, TMP: temporary };
}

/** A folder that no other account of the machine can look into, also when an earlier start made it open to all. */
export function privateFolder(data: string, name: string): string {
  const folder = join(data, name);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  chmodSync(folder, 0o700);
  return folder;
}
