/*
 * Checks the two pure parts of the window's bounds with made-up displays and states: how a saved
 * size and place are fitted to the displays, and which fields of a stored text survive parsing.
 */
import { describe, expect, test } from "vitest";
import { fitBounds, parseState } from "./window-bounds";

const area = (width: number, height: number, x = 0, y = 0) => ({ x, y, width, height });
const saved = (width: number, height: number, place = {}) => ({ width, height, isMaximized: false, ...place });

describe("the main window opens", () => {
  test.each([
    ["at nine tenths of a small display", undefined, [area(1366, 768)], { width: 1229, height: 691 }],
    ["no larger than is useful", undefined, [area(1920, 1200)], { width: 1680, height: 1050 }],
    ["at a fixed size without displays", undefined, [], { width: 1280, height: 860 }],
    ["no larger than the display", saved(3000, 2000), [area(1920, 1080)], { width: 1920, height: 1080 }],
    ["no smaller than its minimum", saved(500, 400), [area(1920, 1080)], { width: 900, height: 600 }],
  ])("%s", (_what, state, areas, size) => expect(fitBounds(state, areas)).toEqual({ ...size, isMaximized: false }));

  test("where it was, unless no display shows that place", () => {
    const areas = [area(1920, 1080), area(1920, 1080, 1920)];
    const placeOf = (x: number) => fitBounds(saved(1000, 700, { x, y: 10 }), areas).x;
    // The window is 1000 wide and may stick out by 64. So -50 stays, -100 is too far left for
    // either display, and 2000 lies on the second one, which spans 1920 to 3840.
    expect([placeOf(-50), placeOf(-100), placeOf(2000)]).toEqual([-50, undefined, 2000]);
  });

  test("with what can be trusted of a stored state", () => {
    // Each field is judged alone: the text "5" is dropped while y stays, and 1 is not true.
    expect(parseState('{"width":1000,"height":700,"x":"5","y":6,"isMaximized":1}')).toEqual(saved(1000, 700, { y: 6 }));
    expect(parseState('{"width":"1000","height":700}')).toBeUndefined();
    expect(parseState("null")).toBeUndefined();
    expect(parseState("{")).toBeUndefined();
  });
});
