/** What a program may see that opens files from outside: a file can name others, whose pictures it then shows. */
import { existsSync } from "node:fs";
import { folderOf, isOnPath, type Options, type Outcome, runProgram } from "./programs";

const SYSTEM_FOLDERS = ["/usr", "/bin", "/lib", "/lib64", "/etc", "/opt", "/var/lib/libreoffice"];
const WALLS = "--unshare-all --die-with-parent --cap-drop ALL --proc /proc --dev /dev --tmpfs /tmp".split(" ");

/**
 * Runs the program with no network and nothing of this disk but the system, what it may `read` and the folder it works
 * in. Systems without such walls (only Linux has them) leave it to the program's own settings.
 */
export async function runWalled(
  program: string,
  args: string[],
  { folder, read, ...options }: Options & { folder: string; read: string[] },
): Promise<Outcome> {
  const readable = [...SYSTEM_FOLDERS.filter(existsSync), folderOf(program) ?? [], ...read].flat();
  const shown = readable.flatMap((place) => ["--ro-bind", place, place]);
  const walls = [...WALLS, ...shown, "--bind", folder, folder, "--chdir", folder];
  // Some systems have the program for it and don't let it work.
  const hasWalls = isOnPath("bwrap") && (await runProgram("bwrap", [...walls, "true"])).code === 0;
  return hasWalls ? runProgram("bwrap", [...walls, program, ...args], options) : runProgram(program, args, options);
}
