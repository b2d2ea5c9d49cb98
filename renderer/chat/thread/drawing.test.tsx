// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { ConvexProvider, ConvexReactClient } from "convex/react";
import { afterEach, describe, expect, test, vi } from "vitest";
import { AssistantMarkdown } from "../reply/assistant-markdown";
import { NextStepsAskContext } from "../reply/contexts";

// Takes each drawn tree out of the page, so that a role query in the next test cannot find its
// buttons.
afterEach(cleanup);

/** Nothing here cites a related matter, so it never connects. */
const unused = new ConvexReactClient("https://backend.invalid");
/**
 * The key is in lower case while the replies write "Lease.pdf", so the lookup has to ignore case.
 */
const documents = new Map([["lease.pdf", "lease1"]]);
const numbers = new Map([["lease1", 1]]);

describe("a reply", () => {
  const draw = (text: string, open = vi.fn()) => (
    <ConvexProvider client={unused}>
      <AssistantMarkdown text={text} filenameToDocId={documents} citeNumbers={numbers} onOpenDocument={open} />
    </ConvexProvider>
  );

  test("opens its sources at the cited words, with the newest handler", () => {
    const text = 'It ends in May. [Lease.pdf p. 4: "on May 1"]\n\n- [Lease.pdf]';
    // The first drawing gets a throwaway handler, and the second has the same text with `open`. If
    // the old handler were kept, `open` would record no call.
    const { rerender } = render(draw(text));
    const open = vi.fn();
    rerender(draw(text, open));
    fireEvent.click(screen.getAllByRole("button", { name: "Source 1" })[0] as HTMLElement);
    fireEvent.keyDown(screen.getByRole("button", { name: "Lease.pdf" }), { key: "Enter" });
    // The first citation carries a page and a quote; the second names only the file, so both of
    // these arrive undefined.
    expect(open.mock.calls).toEqual([
      ["lease1", 4, "on May 1"],
      ["lease1", undefined, undefined],
    ]);
  });

  test("draws only its last block again while it grows", () => {
    const { rerender, container } = render(draw("# Done\n\nFinished words.\n\nGrow"));
    const [heading, finished, last] = container.querySelectorAll("h1, p");
    const changed: Node[] = [];
    // The callback stays empty because `takeRecords` below collects the queued changes
    // synchronously.
    const observer = new MutationObserver(() => {});
    observer.observe(container, { subtree: true, childList: true, characterData: true });
    rerender(draw("# Done\n\nFinished words.\n\nGrowing **more**"));
    for (const { target } of observer.takeRecords()) changed.push(target);
    // `every` is true for an empty list, so the next check would prove nothing without this one.
    expect(changed.length).toBeGreaterThan(0);
    expect(changed.every((node) => last?.contains(node))).toBe(true);
    expect([...container.querySelectorAll("h1, p")].slice(0, 2)).toEqual([heading, finished]);
  });

  test("sends the ticked next steps once", () => {
    const ask = vi.fn();
    render(
      <NextStepsAskContext value={ask}>
        {draw("```next-steps\n- Draft it\n- File it\n- Wait\n```")}
      </NextStepsAskContext>,
    );
    // The steps start ticked, so this click leaves "File it" out, and "Wait" moves up to number 2.
    fireEvent.click(screen.getByRole("checkbox", { name: "Include: File it" }));
    const button = screen.getByRole("button", { name: /Do selected/ });
    fireEvent.click(button);
    // The second click must not ask again.
    fireEvent.click(button);
    expect(ask.mock.calls).toEqual([["Please do the following:\n1. Draft it\n2. Wait"]]);
  });
});
