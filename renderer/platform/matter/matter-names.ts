/** Names of matters that this window has shown: a matter opened while the server is silent still says which it is. */
const names = new Map<string, string>();

export function noteMatterNames(matters: readonly { _id: string; name: string }[]): void {
  for (const { _id, name } of matters) names.set(_id, name);
}

export const notedMatterName = (matterId: string): string | undefined => names.get(matterId);
