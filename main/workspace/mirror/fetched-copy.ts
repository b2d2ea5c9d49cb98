/** Whether a file is an untouched copy that can be fetched again, or holds what somebody wrote and must be kept. */

/** When a copy was fetched, and the time that it was dated with then. */
export type Fetch = { at: number; dated?: number | undefined };
export type FindFetch = (matterId: string, path: string) => Fetch | undefined;

/**
 * Whether a file is just what the mirror fetched, and can be fetched again. What somebody put there himself, or wrote
 * into a copy, is the only one of its kind. Its age doesn't tell: a file that is moved or unpacked keeps its date.
 */
export function isFetchedCopy(writtenAt: number, fetch: Fetch | undefined): boolean {
  if (!fetch) return false;
  // Earlier versions of the application noted only when they had fetched a copy.
  return fetch.dated === undefined ? Math.floor(writtenAt) <= fetch.at : Math.round(writtenAt) === fetch.dated;
}
