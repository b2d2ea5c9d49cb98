/** How much of a PDF's own text layer looks like bad character recognition: 0 for clean text, 1 for rubbish. */
export function garbledRatio(text: string): number {
  const words = text.split(/\s+/).filter((word) => word.length > 2 && /[a-z]/i.test(word));
  if (words.length < MIN_WORDS) return 0;
  return words.filter(isSuspicious).length / words.length;
}

const MIN_WORDS = 30;

function isSuspicious(word: string): boolean {
  const inner = word.replace(/^[^a-z0-9]+|[^a-z0-9]+$/gi, "");
  if (inner.length < 3) return false;
  return (
    /^[a-z].*[,;%#].*[a-z]/i.test(inner) ||
    /[a-z]\d[a-z]/i.test(inner) ||
    /[bcdfghjklmnpqrstvwxz]{5}/i.test(inner.replace(/[^a-z]/gi, "")) ||
    (/[a-z][A-Z]/.test(inner) && (inner.match(/[A-Z]/g) ?? []).length >= 2)
  );
}
