import { useEffect, useRef } from "react";
import { PlainButton } from "./buttons";
import { Spinner } from "./glyphs";
import { useLatest } from "./held-values";
import { scrollerOf } from "./long-list";

/** The end of a list that has more: it is fetched when the end comes near, or when its button is pressed. */
export function LoadMore({ isLoading, onMore }: { isLoading: boolean; onMore: () => void }) {
  const end = useRef<HTMLDivElement>(null);
  const latest = useLatest(onMore);
  useEffect(() => {
    // Made anew after each load: an end that is still in view would not be reported again.
    if (isLoading || !end.current) return;
    const watcher = new IntersectionObserver(([entry]) => entry?.isIntersecting && latest.current(), {
      root: scrollerOf(end.current),
      rootMargin: "400px",
    });
    watcher.observe(end.current);
    return () => watcher.disconnect();
  }, [isLoading, latest]);
  return (
    <div ref={end} className="flex min-h-11 items-center justify-center border-t border-line text-ui text-muted">
      {isLoading ? (
        <span role="status" className="inline-flex items-center gap-2">
          <Spinner size="xs" /> Loading more…
        </span>
      ) : (
        <PlainButton size="sm" onClick={onMore}>
          Show more
        </PlainButton>
      )}
    </div>
  );
}
