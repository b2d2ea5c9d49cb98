/** Finds out whether a name that is about to become a new party is already in the firm's directory. */
import {
  createNameMatcher,
  NEAR_MATCH_THRESHOLD,
  type PreparedName,
  prepareNames,
} from "../../shared/text/similar-names";

export const MOST_OFFERED = 4;

type DirectoryParty = {
  name: string;
  aliases?: readonly string[];
  benchmark?: boolean;
  mergedInto?: unknown;
  deletedAt?: number;
  archivedAt?: number;
};

/** Whoever may be the same under another spelling, in the directory's order, with how close they are. */
export function findNear<Party extends DirectoryParty>(typed: string, directory: readonly Party[]) {
  const scoreOf = createNameMatcher(typed, NEAR_MATCH_THRESHOLD);
  const found: { party: Party; score: number }[] = [];
  const entries = readDirectory(directory);
  for (let place = 0; place < entries.length; place++) {
    const party = directory[place];
    const names = entries[place];
    // A closed party counts: without it, a returning client would get a second record.
    if (!party || !names || party.benchmark || party.mergedInto || party.deletedAt) continue;
    const score = scoreOf(names);
    if (score >= NEAR_MATCH_THRESHOLD) found.push({ party, score });
  }
  return found;
}

/** The closest of them, to be offered in the question whether the new name is one of these. */
export const nearMatches = <Party extends DirectoryParty>(typed: string, directory: readonly Party[]): Party[] =>
  findNear(typed, directory)
    .sort((a, b) => b.score - a.score)
    .slice(0, MOST_OFFERED)
    .map(({ party }) => party);

const READ_AT_ONCE = 500;
const readNames = new WeakMap<readonly DirectoryParty[], PreparedName[][]>();

/** The names of everybody in the directory, as far as `end`; each list is read once. */
function readDirectory(directory: readonly DirectoryParty[], end = directory.length): readonly PreparedName[][] {
  const names = readNames.get(directory) ?? [];
  readNames.set(directory, names);
  for (const party of directory.slice(names.length, end)) names.push(prepareNames(party));
  return names;
}

/** Reads the names of a large directory in small pieces, so that the first letters are not typed into a standstill. */
export function prepareDirectory(directory: readonly DirectoryParty[]): () => void {
  const next = () => {
    const { length } = readDirectory(directory, (readNames.get(directory)?.length ?? 0) + READ_AT_ONCE);
    if (length < directory.length) timer = setTimeout(next);
  };
  let timer = setTimeout(next);
  return () => clearTimeout(timer);
}
