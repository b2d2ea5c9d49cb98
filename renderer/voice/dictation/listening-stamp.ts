/**
 * Says at a field without a status of its own that it listens, for as long as it does. A paper gets its words only when
 * they are final, so that nobody else sees them change: whoever speaks is told.
 */
import { isTextField } from "./target";

const INSET_PX = 8;
const FADE_MS = 150;

export function listeningStamp(field: HTMLElement) {
  let stamp: HTMLElement | undefined;
  let leaving: ReturnType<typeof setTimeout> | undefined;

  const follow = (stamp: HTMLElement) => {
    if (!stamp.isConnected) return;
    const { right, bottom } = field.getBoundingClientRect();
    stamp.style.right = `${Math.max(0, innerWidth - right) + INSET_PX}px`;
    // Below a paper it covers no words. The end of a long one lies below the window.
    const below = isTextField(field) ? 0 : stamp.offsetHeight + 2 * INSET_PX;
    stamp.style.bottom = `${Math.max(0, innerHeight - bottom - below) + INSET_PX}px`;
    requestAnimationFrame(() => follow(stamp));
  };

  return {
    show(): void {
      clearTimeout(leaving);
      if (!stamp) {
        stamp = drawStamp(isTextField(field) ? "Listening" : "Listening · words appear when you stop");
        document.body.append(stamp);
        follow(stamp);
      }
      const drawn = stamp;
      requestAnimationFrame(() => {
        drawn.style.opacity = "1";
      });
    },
    hide(): void {
      if (!stamp) return;
      stamp.style.opacity = "0";
      clearTimeout(leaving);
      leaving = setTimeout(() => {
        stamp?.remove();
        stamp = undefined;
      }, FADE_MS);
    },
  };
}

function drawStamp(label: string): HTMLElement {
  const stamp = document.createElement("div");
  stamp.setAttribute("role", "status");
  stamp.className =
    "pointer-events-none fixed z-(--z-notice) flex items-center gap-2 rounded-sm border border-line bg-surface px-2 py-1 font-mono text-stamp font-medium tracking-[0.04em] text-muted uppercase opacity-0 transition-opacity duration-150";
  const dot = document.createElement("span");
  dot.setAttribute("aria-hidden", "true");
  dot.className = "size-2 animate-wait rounded-full bg-danger";
  stamp.append(dot, label);
  return stamp;
}
