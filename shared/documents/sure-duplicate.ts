/** Whether two files are so surely the same that such pairs are settled together; the others wait for a person. */
export const isSureDuplicate = (pair: { confidence: number; confidenceBand?: string }): boolean =>
  pair.confidenceBand ? pair.confidenceBand === "high" : pair.confidence >= 0.95;
