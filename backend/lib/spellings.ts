/**
 * The first spelling of a word in capitals and small letters that sorts behind a text. With it an index that tells them
 * apart is searched in a few steps, without reading what lies between.
 */
export function nextSpelling(word: string, after: string): string | undefined {
  const letters = word.split("").map((letter) => {
    const forms = [letter.toUpperCase(), letter.toLowerCase()].filter((form) => form.length === 1);
    return [...new Set([letter, ...forms])].sort();
  });
  const firstFrom = (place: number) =>
    letters
      .slice(place)
      .map(([first]) => first)
      .join("");
  if (after === "") return firstFrom(0);
  const differs = letters.findIndex((forms, place) => !forms.includes(after[place] ?? ""));
  for (let place = differs < 0 ? letters.length - 1 : differs; place >= 0; place--) {
    const next = letters[place]?.find((form) => form > (after[place] ?? ""));
    if (next) return after.slice(0, place) + next + firstFrom(place + 1);
  }
  return undefined;
}
