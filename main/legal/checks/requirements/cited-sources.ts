const MIN_STEM_CHARS = 4;

/** Those of the source names that the papers mention, with or without the ending. */
export function selectCitedSources(texts: readonly string[], sourceNames: readonly string[]): string[] {
  const text = texts.join("\n").toLowerCase();
  return sourceNames.filter((name) => {
    const stem = name.toLowerCase().replace(/\.[a-z0-9]{2,5}$/, "");
    return stem.length >= MIN_STEM_CHARS && text.includes(stem);
  });
}
