/** How loud the room is when nobody speaks: falls quickly, and rises slowly, most slowly while somebody speaks. */
export const QUIET_ROOM_DB = -60;

export function followFloor(floor: number, db: number, frameMs: number, isSpeech: boolean): number {
  const perFrame = db < floor ? 0.2 : isSpeech ? 0.0008 : 0.004;
  return floor + (db - floor) * Math.min(1, (perFrame * frameMs) / 8);
}
