/** Reveals a streaming text at a steady reading pace, although it arrives in bursts. */
import { useEffect, useRef, useState } from "react";

const BASE_CPS = 45;
/** A frame after a pause (a hidden window) counts as no more than this. */
const MAX_FRAME_MS = 100;
const WORD_LOOKAHEAD = 24;
const RENDER_MS = 66;
/** No burst brings so much: it was written before the reader opened the chat, and is not written before their eyes. */
const WRITTEN_BEFORE_CHARS = 1000;

export type RevealStep = { next: string; flush: boolean };

/** The text to show after a frame; `flush` when that is all there is, so the screen must not wait. */
export function revealStep(shown: string, target: string, elapsedMs: number): RevealStep {
  if (!target.startsWith(shown)) return { next: target, flush: true };
  const pending = target.length - shown.length;
  if (pending <= 0) return { next: shown, flush: false };
  const counted = Math.min(Math.max(elapsedMs, 0), MAX_FRAME_MS);
  const catchUp = 1 + Math.min(pending / 100, 4);
  const pace = Math.max(1, Math.round((BASE_CPS * catchUp * counted) / 1000));
  const end = endOfWord(target, Math.min(shown.length + pace, target.length));
  return { next: target.slice(0, end), flush: end === target.length };
}

export function smoothStreamShown(isStreaming: boolean, revealed: string, target: string): string {
  return isStreaming ? revealed : target;
}

export function useSmoothStream(target: string, isStreaming: boolean): string {
  const [shown, setShown] = useState(isStreaming && target.length < WRITTEN_BEFORE_CHARS ? "" : target);
  const revealed = useRef(shown);
  const latest = useRef(target);
  latest.current = target;

  useEffect(() => {
    if (!isStreaming) {
      revealed.current = latest.current;
      setShown(latest.current);
      return;
    }
    let lastFrame: number | undefined;
    let lastRender = Number.NEGATIVE_INFINITY;
    let stopped = false;
    const onFrame = (now: number) => {
      if (stopped) return;
      const { next, flush } = revealStep(revealed.current, latest.current, now - (lastFrame ?? now));
      lastFrame = now;
      if (next !== revealed.current) {
        revealed.current = next;
        if (flush || now - lastRender >= RENDER_MS) {
          lastRender = now;
          setShown(next);
        }
      }
      frame = requestAnimationFrame(onFrame);
    };
    let frame = requestAnimationFrame(onFrame);
    return () => {
      stopped = true;
      cancelAnimationFrame(frame);
    };
  }, [isStreaming]);

  return smoothStreamShown(isStreaming, shown, target);
}

function endOfWord(text: string, from: number): number {
  const limit = Math.min(text.length, from + WORD_LOOKAHEAD);
  let end = from;
  while (end < limit && !/\s/.test(text.charAt(end))) end += 1;
  const splitsPair = end < text.length && /[\ud800-\udbff]/.test(text.charAt(end - 1));
  return splitsPair ? end + 1 : end;
}
