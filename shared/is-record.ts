/** Whether a value of unknown kind has fields to be read by name; a list has none. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);
