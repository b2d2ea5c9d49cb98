/** What the started programs find in their environment. */
import { existsSync, mkdirSync } from "node:fs";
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
  const home = join(data, name);
  const temporary = join(data, "tmp");
  for (const folder of [home, temporary]) mkdirSync(folder, { recursive: true });
  const { XDG_CONFIG_HOME, XDG_DATA_HOME, XDG_CACHE_HOME, XDG_STATE_HOME, ...rest } = process.env;
  return {
    ...rest,
    HOME: home,
    USERPROFILE: home,
    APPDATA: home,
    LOCALAPPDATA: home,
    TMPDIR: temporary,
    TEMP: temporary,
    TMP: temporary,
  };
}
