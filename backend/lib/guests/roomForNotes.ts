/** All that guests note on one matter: their notes must not leave the assistant without those of the firm. */
export const MAX_LENGTH_BY_GUESTS = 30_000;

/** As which a shorter one counts: of too many notes the firm's would be left out, however short the others are. */
const LEAST_LENGTH = 300;

export const lengthByGuest = (note: string): number => Math.max(note.length, LEAST_LENGTH);
