/** How a place in a recording is written. */

export function formatVideoTime(seconds: number): string {
  // Fractions are cut off, not rounded: 80.9 gives 00:01:20. Hours are not wrapped at 24.
  const whole = Math.floor(seconds);
  const parts = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60];
  return parts.map((part) => String(part).padStart(2, "0")).join(":");
}

/** Seconds, "1:30" or "00:01:30". */
export function parseVideoTime(time: number | string): number | undefined {
  if (typeof time === "number") return Number.isFinite(time) && time >= 0 ? time : undefined;
  const text = time.trim();
  if (/^\d+(\.\d+)?$/.test(text)) return Number(text);
  const [, hours = "0", minutes, seconds] = /^(?:(\d+):)?(\d{1,2}):(\d{1,2}(?:\.\d+)?)$/.exec(text) ?? [];
  // Without a match both parts are undefined and become NaN. NaN > 59 is false, so it is the
  // negated test of the seconds that refuses such text.
  if (Number(minutes) > 59 || !(Number(seconds) < 60)) return undefined;
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
}
