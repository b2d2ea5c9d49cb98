/** Finds for each letter of a changed text where it stood before: words that stayed are the same ones. */
import { differences } from "../difference";

/** For each place of the new text its place in the old one, or -1 for what is new. */
export function matchLetters(before: string, after: string): Int32Array {
  const places = new Int32Array(after.length).fill(-1);
  const [old, now] = [before, after].map(words) as [Word[], Word[]];
  const keep = (from: number, start: number, length: number) => {
    for (let index = 0; index < length; index++) places[start + index] = from + index;
  };
  let [place, target] = [0, 0];
  const texts = [old, now].map((pieces) => pieces.map(({ text }) => text)) as [string[], string[]];
  for (const { from, to, start, end } of [
    ...differences(...texts),
    { from: old.length, to: old.length, start: now.length, end: now.length },
  ]) {
    // A blank alone between new words is as new as they are: else they stood in the link that it was once part of.
    const isStray = place > 0 && from < old.length && from - place === 1 && old[place]?.text.trim() === "";
    if (isStray && !LINE_SIGN.test(old[place]?.text ?? "")) [place, target] = [from, start];
    for (; place < from; place++, target++)
      keep(old[place]?.at ?? 0, now[target]?.at ?? 0, old[place]?.text.length ?? 0);
    const [oldStart, oldEnd] = [old[from]?.at ?? before.length, old[to]?.at ?? before.length];
    const [newStart, newEnd] = [now[start]?.at ?? after.length, now[end]?.at ?? after.length];
    const [gone, come] = [before.slice(oldStart, oldEnd), after.slice(newStart, newEnd)];
    // A word that was only corrected keeps its beginning and end.
    let head = 0;
    while (head < gone.length && head < come.length && gone[head] === come[head]) head++;
    let tail = 0;
    while (tail < Math.min(gone.length, come.length) - head && gone.at(-1 - tail) === come.at(-1 - tail)) tail++;
    keep(oldStart, newStart, head);
    keep(oldEnd - tail, newEnd - tail, tail);
    for (const [from, start, length] of commonPieces(
      gone.slice(head, gone.length - tail),
      come.slice(head, come.length - tail),
    )) {
      keep(oldStart + head + from, newStart + head + start, length);
    }
    [place, target] = [to, end];
  }
  for (const { index } of after.matchAll(TWO_UNITS)) {
    const isWhole = places[index] !== -1 && places[index + 1] === Number(places[index]) + 1;
    if (!isWhole) places.fill(-1, index, index + 2);
  }
  return places;
}

/** Two emoji often share a half, which says nothing alone. */
const TWO_UNITS = /[\ud800-\udbff][\udc00-\udfff]/g;

/** Fewer letters are found in any two words. */
const LEAST_COMMON = 4;
/** A new text has nothing to do with such a long one. */
const MOST_LETTERS = 500;

/** Where a link follows a number without a blank, both are one word only for us. */
function commonPieces(gone: string, come: string): [from: number, start: number, length: number][] {
  if (Math.min(gone.length, come.length) < LEAST_COMMON || Math.max(gone.length, come.length) > MOST_LETTERS) return [];
  const pieces: [number, number, number][] = [];
  let [place, target] = [0, 0];
  for (const { from, to, end } of [
    ...differences(gone, come),
    { from: gone.length, to: gone.length, end: come.length },
  ]) {
    if (from - place >= LEAST_COMMON) pieces.push([place, target, from - place]);
    [place, target] = [to, end];
  }
  return pieces;
}

/** Each is something of its own in the file. */
const LINE_SIGN = /[\n\t\f\u2029]/;

type Word = { text: string; at: number };

const words = (text: string): Word[] =>
  [...text.matchAll(/[\p{L}\p{N}]+|[^\S\n\t\f]+|[\s\S]/gu)].map(({ 0: word, index }) => ({ text: word, at: index }));
