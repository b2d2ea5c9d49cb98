/** Marks the cited words in a document that is shown as text, as soon as that text is there. */
import { type RefObject, useEffect } from "react";
import { useLatest } from "../../kit";
import type { QuoteOutcome } from "./check-quote";
import { markQuote } from "./mark-quote";

export type Quoted = {
  quote?: string | undefined;
  /** Which of the places that hold the words is meant, counted from 0. */
  occurrence?: number | undefined;
  /** Tells two requests for the same words apart. */
  askedAt?: number | undefined;
  onQuote?: ((outcome: QuoteOutcome) => void) | undefined;
  /** The text is there to be read. */
  onShown?: (() => void) | undefined;
};

export function useMarkedQuote(root: RefObject<Element | null>, isReady: boolean, quoted: Quoted): void {
  const { quote, askedAt } = quoted;
  const tell = useLatest(quoted.onQuote);
  const tellShown = useLatest(quoted.onShown);
  useEffect(() => {
    if (isReady && root.current) tellShown.current?.();
  }, [root, isReady, tellShown]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asking again for the same words leads there again
  useEffect(() => {
    const element = root.current;
    if (!isReady || !quote || !element) return;
    const { outcome, unmark } = markQuote(element.shadowRoot ?? element, quote);
    tell.current?.(outcome);
    return unmark;
  }, [root, isReady, quote, askedAt, tell]);
}
