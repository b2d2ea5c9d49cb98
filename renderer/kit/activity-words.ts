/** How the entries of an activity ledger are worded. */

/** "<provider> on <device>", or whichever of them is known: what somebody signed in with. */
export function provider(metadata: Readonly<Record<string, unknown>>): string | undefined {
  const known = [metadata.provider, metadata.device].filter((part) => typeof part === "string" && part !== "");
  return known.length > 0 ? known.join(" on ") : undefined;
}

/** Entries of the assistant and of the system itself are Tolvo's. */
export const activityActor = (metadata: Readonly<Record<string, unknown>>, name: string): string =>
  metadata.system === true ? "Tolvo" : name;

/** Parts a sentence at the name of what it is about, so that the name can be a link. */
export function splitAroundObject(
  sentence: string,
  name: string | undefined,
): { before: string; object?: string; after: string } {
  const start = name ? sentence.indexOf(name) : -1;
  if (!name || start === -1) return { before: sentence, after: "" };
  return { before: sentence.slice(0, start), object: name, after: sentence.slice(start + name.length) };
}

/** What the object of an entry is called in its details. */
export const activityObjectLabel = (kind: string): string => ({ Chat: "Chat", People: "Person" })[kind] ?? "Document";
