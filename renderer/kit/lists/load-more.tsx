import { useEffect, useRef } from "react";
import { PlainButton } from "../buttons";
import { Spinner } from "../glyphs";
import { useLatest } from "../held-values";
import { scrollerOf } from "./long-list";

type Props = {
  isLoading: boolean;
  /** Only the user tries again: at the end of the list, it would go on failing by itself. */
  hasFailed?: boolean;
  onMore: () => void;
};

/** The end of a list that has more: it is fetched when the end comes near, or when its button is pressed. */
export function LoadMore({ isLoading, hasFailed = false, onMore }: Props) {
  const end = useRef<HTMLDivElement>(null);
  const latest = useLatest(onMore);
  useEffect(() => {
    // Made anew after each load: an end that is still in view would not be reported again.
    if (isLoading || hasFailed || !end.current) return;
    const watcher = new IntersectionObserver(([entry]) => entry?.isIntersecting && latest.current(), {
      root: scrollerOf(end.current),
      rootMargin: "400px",
    });
    watcher.observe(end.current);
    return () => watcher.disconnect();
  }, [isLoading, hasFailed, latest]);
  return (
    <div ref={end} className="flex min-h-11 items-center justify-center gap-2 border-t border-line text-ui text-muted">
      {isLoading ? (
        <span role="status" className="inline-flex items-center gap-2">
          <Spinner size="xs" /> Loading more…
        </span>
      ) : (
        <>
          {hasFailed && "There is more, which couldn't be loaded."}
          <PlainButton size="sm" onClick={onMore}>
            {hasFailed ? "Try again" : "Show more"}
          </PlainButton>
        </>
      )}
    </div>
  );
}
