/** A teammate's words that reach the assistant through the user: marked, so that nobody takes them for the user's own. */
const MARK = " (a teammate on this matter): ";

export const byTeammate = (name: string, text: string): string => `${name}${MARK}${text}`;
export const isByTeammate = (text: string): boolean => text.includes(MARK);
