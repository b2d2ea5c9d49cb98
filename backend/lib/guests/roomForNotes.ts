/** In characters, of all that guests note on one matter: the assistant reads the firm's notes beside theirs. */
export const MAX_LENGTH_BY_GUESTS = 30_000;

/** A shorter note counts as this long: very many short ones would push out the firm's, too. */
const LEAST_LENGTH = 300;

export const lengthByGuest = (note: string): number => Math.max(note.length, LEAST_LENGTH);
