/** What a document that the file lacks is known by: in the answers about it and on the to-do list. */
export const missingDocKey = (description: string): string =>
  `missingDoc:${description.trim().toLowerCase().slice(0, 80)}`;
