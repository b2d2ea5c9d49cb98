/** Finds out whether a name that is about to become a new party is already in the firm's directory. */
import { createNameMatcher, NEAR_MATCH_THRESHOLD, prepareNames } from "../../shared/party-names";

const MOST_OFFERED = 4;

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
  return directory.flatMap((party) => {
    // A closed party counts: without it, a returning client would get a second record.
    if (party.benchmark || party.mergedInto || party.deletedAt) return [];
    const score = scoreOf(party);
    return score >= NEAR_MATCH_THRESHOLD ? [{ party, score }] : [];
  });
}

/** The closest of them, to be offered in the question whether the new name is one of these. */
export const nearMatches = <Party extends DirectoryParty>(typed: string, directory: readonly Party[]): Party[] =>
  findNear(typed, directory)
    .sort((a, b) => b.score - a.score)
    .slice(0, MOST_OFFERED)
    .map(({ party }) => party);

const PREPARED_AT_ONCE = 500;

/** Reads the names of a large directory in small pieces, so that the first letters are not typed into a standstill. */
export function prepareDirectory(directory: readonly DirectoryParty[]): () => void {
  let place = 0;
  const next = () => {
    for (const party of directory.slice(place, place + PREPARED_AT_ONCE)) prepareNames(party);
    place += PREPARED_AT_ONCE;
    if (place < directory.length) timer = setTimeout(next);
  };
  let timer = setTimeout(next);
  return () => clearTimeout(timer);
}
