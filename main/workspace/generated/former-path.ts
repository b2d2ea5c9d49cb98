/** Recognises a generated file that was renamed or moved, by its content. */
import { statSync } from "node:fs";

type Locate = (path: string) => string;

/** The one path that had this content and has no file any more; with several nobody can say which was renamed. */
export function formerPath(
  contents: Iterable<readonly [path: string, hash: string]>,
  path: string,
  hash: string,
  locate: Locate,
): string | undefined {
  const former = [...contents]
    .filter(([other, content]) => content === hash && other !== path && !isStillThere(other, path, locate))
    .map(([other]) => other);
  return former.length === 1 ? former[0] : undefined;
}

/** Where letter case doesn't count, a file that got other letters is still found under its old name. */
function isStillThere(former: string, path: string, locate: Locate): boolean {
  const found = statSync(locate(former), { throwIfNoEntry: false });
  if (!found || former.toLowerCase() !== path.toLowerCase()) return found !== undefined;
  return found.ino !== statSync(locate(path), { throwIfNoEntry: false })?.ino;
}
