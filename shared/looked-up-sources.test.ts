import { expect, test } from "vitest";
import { withLinkedSources, withWrittenSources } from "./looked-up-sources";

test.each([
  ["Open at 9. [web: https://www.dol.gov/whd]", "Open at 9. ([dol.gov](<https://www.dol.gov/whd>))"],
  [
    "[web: <https://a.example/x,y;z>; b.example/w_(l)]",
    "([a.example](<https://a.example/x,y;z>), [b.example](<https://b.example/w_(l)>))",
  ],
  ["[web: an unknown page] [web: 12](https://a.example)", "[web: an unknown page] [web: 12](https://a.example)"],
  ["It holds. [verified: courtlistener] So", "It holds. So"],
])("%s", (written, read) => expect(withLinkedSources(written)).toBe(read));

test("what is copied or saved has the whole address", () => {
  expect(withWrittenSources("Nine [web: https://www.dol.gov/whd].")).toBe("Nine (https://www.dol.gov/whd).");
});
