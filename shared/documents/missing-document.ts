/**
 * When two notes of a document that is missing from the file mean the same one, so that it is asked for and listed
 * once.
 */
export const missingDocKey = (description: string): string =>
  `missingDoc:${description.trim().toLowerCase().slice(0, 80)}`;
