/** How a day is written wherever programs read it, whether it exists or not. */
export const DAY_FORM = /^\d{4}-\d{2}-\d{2}$/;

/** Whether a text is a day that exists, as "2024-02-29". */
export function isDay(text: string): boolean {
  return DAY_FORM.test(text) && new Date(`${text}T00:00:00Z`).toJSON()?.slice(0, 10) === text;
}

const LARGEST_OFFSET_MS = 14 * 3_600_000;

/** A day on which somebody can have been born: it has begun somewhere on Earth. */
export const isBirthDay = (text: string): boolean =>
  isDay(text) && text <= new Date(Date.now() + LARGEST_OFFSET_MS).toJSON().slice(0, 10);
