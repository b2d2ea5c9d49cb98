/** Cuts a text into the pieces in which it is spoken. */
import { sentences } from "../../chat/message/spoken-text";

const CHUNK_CHARS = 2400;

/** Pieces that are short enough to be spoken one while the next is made. */
export function speechChunks(text: string, max = CHUNK_CHARS): string[] {
  const chunks: string[] = [];
  let chunk = "";
  const close = () => {
    if (chunk.trim()) chunks.push(chunk.trim());
    chunk = "";
  };
  for (const paragraph of text.split(/\n{2,}/)) {
    const pieces = paragraph.length > max ? sentences(paragraph) : [paragraph];
    for (const piece of pieces.flatMap((each) => cutToFit(each, max))) {
      if (chunk && chunk.length + piece.length + 2 > max) close();
      chunk += chunk ? `${pieces.length > 1 ? " " : "\n\n"}${piece}` : piece;
    }
    if (chunk.length > max * 0.6) close();
  }
  close();
  return chunks;
}

/** A sentence without an end is spoken in parts, at its blanks where it has some. */
function cutToFit(piece: string, max: number): string[] {
  const parts: string[] = [];
  let rest = piece;
  while (rest.length > max) {
    const blank = rest.lastIndexOf(" ", max);
    const end = blank > 0 ? blank : max;
    parts.push(rest.slice(0, end));
    rest = rest.slice(end).trimStart();
  }
  return [...parts, rest];
}
