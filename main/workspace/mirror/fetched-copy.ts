/**
 * Whether a file is just what the mirror fetched, and can be fetched again. What somebody put there himself, or wrote
 * into a copy, is the only one of its kind.
 */
export const isFetchedCopy = (writtenAt: number, fetchedAt: number | undefined): boolean =>
  fetchedAt !== undefined && Math.floor(writtenAt) <= fetchedAt;
