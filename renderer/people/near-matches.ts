/** Finds out whether a name that is about to become a new party is already in the firm's directory. */
import { compareNameToParty, NEAR_MATCH_THRESHOLD } from "../../shared/party-names";

const MOST_OFFERED = 4;

type DirectoryParty = {
  name: string;
  aliases?: readonly string[];
  benchmark?: boolean;
  mergedInto?: unknown;
  deletedAt?: number;
};

/** The first parties that may be the same one under another spelling, in the directory's order. */
export function nearMatches<Party extends DirectoryParty>(typed: string, directory: readonly Party[]): Party[] {
  const isNear = (party: Party) => compareNameToParty(typed, party).score >= NEAR_MATCH_THRESHOLD;
  // A closed party counts: without it, a returning client would get a second record.
  const current = directory.filter((party) => !party.benchmark && !party.mergedInto && !party.deletedAt);
  return current.filter(isNear).slice(0, MOST_OFFERED);
}
