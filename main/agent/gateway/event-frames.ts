/** Server-sent events, read as they arrive. */

/** Cuts a stream into frames, however its chunks are cut. */
export class SseFrameSplitter {
  #rest = "";

  /** The frames that this text completes. */
  push(text: string): string[] {
    const blankLine = /\r?\n\r?\n/g;
    // What was searched before holds no blank line, but may hold the beginning of one.
    blankLine.lastIndex = Math.max(0, this.#rest.length - 3);
    const all = this.#rest + text;
    const frames: string[] = [];
    let start = 0;
    for (let end = blankLine.exec(all); end; end = blankLine.exec(all)) {
      frames.push(all.slice(start, end.index));
      start = blankLine.lastIndex;
    }
    this.#rest = all.slice(start);
    return frames;
  }
}

/** The JSON that a frame carries; nothing for a comment. Throws when it is broken. */
export function dataOfFrame(frame: string): unknown {
  const start = frame.startsWith(DATA) ? 0 : frame.indexOf(`\n${DATA}`) + 1;
  if (start === 0 && !frame.startsWith(DATA)) return undefined;
  // Nearly every frame ends with its only line of data.
  if (!frame.includes("\n", start)) return JSON.parse(frame.slice(start + DATA.length));
  const lines = frame.split("\n").filter((line) => line.startsWith(DATA));
  return JSON.parse(lines.map((line) => line.slice(DATA.length)).join("\n"));
}

const DATA = "data:";
