/** What a program may see that opens files from outside: a file can name others, whose pictures it then shows. */
import { existsSync, realpathSync } from "node:fs";
import { join } from "node:path";
import { folderOf, isOnPath, type Options, type Outcome, runProgram } from "./run-program";

/** Programs, typefaces, and the office program's own settings; other settings of a machine may hold secrets. */
const SYSTEM_PLACES = [
  "/usr",
  "/bin",
  "/lib",
  "/lib64",
  "/var/lib/libreoffice",
  ...["alternatives", "fonts", "ld.so.cache", "libreoffice", "localtime"].map((name) => `/etc/${name}`),
];
const WALLS = "--unshare-all --die-with-parent --cap-drop ALL --proc /proc --dev /dev --tmpfs /tmp".split(" ");

/**
 * Runs the program with no network and nothing of this disk but the system, what it may `read` and the folder it works
 * in. Systems without such walls (only Linux has them) leave it to the program's own settings.
 */
export async function runWalled(
  program: string,
  args: string[],
  { folder, read, settings, ...bounds }: Options & { folder: string; read: string[] },
): Promise<Outcome> {
  // A picture may be a PostScript program, which reads and deletes whatever lies where the passing files are.
  const options = { ...bounds, settings: { ...settings, TMPDIR: folder, TEMP: folder, TMP: folder } };
  const readable = [...SYSTEM_PLACES.filter(existsSync), ...placesOf(program), ...read];
  const shown = readable.flatMap((place) => ["--ro-bind", place, place]);
  const walls = [...WALLS, ...shown, "--bind", folder, folder, "--chdir", folder];
  // Some systems have the program for it and don't let it work.
  const hasWalls = isOnPath("bwrap") && (await runProgram("bwrap", [...walls, "true"])).code === 0;
  return hasWalls ? runProgram("bwrap", [...walls, program, ...args], options) : runProgram(program, args, options);
}

/** Some are installed in a folder of their own, to which a link leads from where the system finds them. */
function placesOf(program: string): string[] {
  const folder = folderOf(program);
  if (!folder) return [];
  return [folder, ...(/^\/opt\/[^/]+/.exec(realpathSync(join(folder, program))) ?? [])];
}
