/** Whether somebody is typing in this window, whatever has the focus. */
export const TYPING_QUIET_MS = 3000;

let lastKeyAt = 0;
window.addEventListener("keydown", () => (lastKeyAt = Date.now()), { capture: true, passive: true });

export const isTyping = (): boolean => Date.now() - lastKeyAt < TYPING_QUIET_MS;
