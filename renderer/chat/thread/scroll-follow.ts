/** When a chat follows its newest words, and when it leaves the reader where they are. */

export type ScrollBox = { scrollTop: number; clientHeight: number; scrollHeight: number };

/** This close to the end counts as reading along. */
const AT_BOTTOM_PX = 8;
const JUMP_AFTER_PX = 80;
/** Rounding moves a view by fractions of a pixel. */
const MOVED_UP_PX = 0.5;
const TOUCH_SLOP_PX = 4;

export const scrollBox = ({ scrollTop, clientHeight, scrollHeight }: ScrollBox): ScrollBox => ({
  scrollTop,
  clientHeight,
  scrollHeight,
});

export const distanceFromBottom = (box: ScrollBox): number =>
  Math.max(0, box.scrollHeight - box.clientHeight - box.scrollTop);

export function followAfterScroll(isFollowing: boolean, previousTop: number, box: ScrollBox): boolean {
  const distance = distanceFromBottom(box);
  if (previousTop - box.scrollTop > MOVED_UP_PX) return isFollowing && distance <= 1;
  return isFollowing || distance <= AT_BOTTOM_PX;
}

export const wheelReleases = (deltaY: number, box: ScrollBox): boolean => deltaY < 0 && box.scrollTop > 0;

export const touchReleases = (startY: number, y: number, box: ScrollBox): boolean =>
  y - startY > TOUCH_SLOP_PX && box.scrollTop > 0;

export const showJumpControl = (isFollowing: boolean, box: ScrollBox): boolean =>
  !isFollowing && distanceFromBottom(box) > JUMP_AFTER_PX;

/** Whoever sends a message wants to see it; what others send must not pull a reader away. */
export const newMessageRearms = (role: string, authorUserId?: string, viewerId?: string): boolean =>
  role === "user" && (!authorUserId || !viewerId || authorUserId === viewerId);

export const jumpControlLabel = (isAsking: boolean, isWriting: boolean): string | undefined =>
  isAsking ? "Tolvo is asking" : isWriting ? "Tolvo is writing" : undefined;

/** A glide takes longer for a longer way, within limits. */
export const glideDuration = (distance: number): number => Math.min(650, Math.max(300, distance / 4));

/** Grows with everything that makes a message taller. */
export function contentSize(content: unknown): number {
  if (typeof content === "string") return content.length;
  if (!Array.isArray(content)) return 0;
  return content.reduce<number>(
    (size, block: { text?: string; status?: string }) => size + (block.text?.length ?? 0) + (block.status?.length ?? 0),
    content.length,
  );
}
