/** Under which key an approval is kept: whoever else signs in on this computer has not given it. */
export const ownKey = (userId: string | undefined, key: string): string => `${userId ?? ""}/${key}`;
