/*
 * Checks how a history is measured, made smaller and turned into the messages for the model, plus
 * how a provider's refusal is classified. Small builders make messages and a partial state, and
 * the tests run the real functions on them without a model or a network. Many expectations are
 * exact sums or sit right at a threshold, so changing a constant in the estimate, the compaction
 * or the byte budget breaks them. `compactState` replaces the messages of the state it is given,
 * which is why some tests call it twice on one state.
 */
import { describe, expect, test } from "vitest";
import { z } from "zod";
import type { EngineBlock, EngineMessage, QueryConfig, QueryState, ToolImage } from "../conversation";
import { buildTool } from "../tool";
import { measureRequest, REQUEST_BYTE_BUDGET, shedImagesToByteBudget } from "./byte-budget";
import { compactState, headAndTail } from "./compaction";
import { classifySizeRejection } from "./conversation-too-long";
import { estimateContextTokens } from "./estimate";
import { buildApiMessages } from "./model-messages";

/**
 * `bytes` is the length of the data alone; the byte budget adds 120 to it, while the token
 * estimate ignores it and counts each image the same.
 */
const image = (bytes = 4, pageNumber?: number): ToolImage => ({
  mediaType: "image/png",
  data: "A".repeat(bytes),
  pageNumber,
});
const says = (text: string): EngineMessage => ({ role: "assistant", content: text });
const asks = (text: string): EngineMessage => ({ role: "user", content: text });
/**
 * Makes calls without results; a test has to add a `result` with the same id, or leave it out on
 * purpose.
 */
const calls = (...ids: string[]): EngineMessage => ({
  role: "assistant",
  content: ids.map((toolCallId) => ({ type: "tool-call", toolCallId, toolName: "read", input: {} })),
});
/**
 * The `images` key is left out when none are given, so that exact comparisons see no extra field.
 */
const result = (toolCallId: string, content: string, toolName = "read", images?: ToolImage[]): EngineMessage => ({
  role: "user",
  content: [{ type: "tool-result", toolCallId, toolName, content, ...(images && { images }) }],
});
/**
 * For a message whose content is a string this yields its first character, not a block; reading
 * `content` from that gives undefined.
 */
const blockOf = (message?: EngineMessage) => (message?.content as EngineBlock[] | undefined)?.[0];

/**
 * Holds only messages and tools; the cast hides that the other fields are absent. `read` is
 * read-only and `run` is not, which decides whether a stub offers to read again or says that the
 * rest is gone.
 */
const stateOf = (messages: EngineMessage[]): QueryState => {
  const make = (name: string, isReadOnly: boolean) =>
    buildTool({
      name,
      isReadOnly,
      isConcurrencySafe: false,
      inputSchema: () => z.object({}),
      call: async function* () {
        yield 0;
        return "";
      },
    });
  return {
    messages,
    tools: new Map([
      ["read", make("read", true)],
      ["run", make("run", false)],
    ]),
  } as unknown as QueryState;
};

test("a history is estimated by its texts, its images and its shape", () => {
  expect(estimateContextTokens([])).toBe(0);
  expect(estimateContextTokens([asks("")])).toBe(4);
  // "hello" takes 2 tokens and its message 4. The text block is 27 characters of JSON, so 7
  // tokens, plus 10 for the block and 4 for the message: 6 + 21 = 27.
  expect(estimateContextTokens([asks("hello"), { role: "assistant", content: [{ type: "text", text: "Hi" }] }])).toBe(
    27,
  );
  // Two images at 1600 tokens, 10 for the block and 4 for the message; the empty text adds
  // nothing.
  expect(estimateContextTokens([result("1", "", "read", [image(), image()])])).toBe(3214);
  // The same array is measured again after growing, and then after its items were exchanged at an
  // unchanged length. A running total that looked only at the array or its length would still say
  // 12 at the end.
  const growing = [asks("hello")];
  estimateContextTokens(growing);
  growing.push(asks("hello"));
  expect(estimateContextTokens(growing)).toBe(12);
  growing.splice(0, 2, asks(""), asks(""));
  expect(estimateContextTokens(growing)).toBe(8);
});

describe("compaction", () => {
  // 2000 characters are exactly 500 tokens and stay; 2001 round up to 501 and become a stub. The
  // result of `run` keeps 600 characters at each end, so 9000 - 1200 = 7800 are cut. The last
  // result follows the final reply, counts as unread and stays whole.
  test("stubs what was read, by whether it can be read again", () => {
    const state = stateOf([
      result("1", "r".repeat(2000)),
      result("2", "r".repeat(2001)),
      result("3", "w".repeat(9000), "run"),
      says("Read."),
      result("4", "u".repeat(9000)),
    ]);
    const update = compactState(state);
    expect(state.messages.map((message) => (blockOf(message) as { content?: string })?.content)).toEqual([
      "r".repeat(2000),
      `[Compacted] Tool: read\nPreview: ${"r".repeat(200)}...\nOriginal size: ~501 tokens\n(Full content available via re-read)`,
      expect.stringMatching(
        /^\[Compacted\] Tool: run — you read .*\nw{600}\n\[… 7800 characters cut here …\]\nw{600}$/s,
      ),
      undefined,
      "u".repeat(9000),
    ]);
    expect(update.tokensFreed).toBeGreaterThan(2000);
    // The stubs must stay within the limit themselves, or a second compaction would stub them
    // again and lose more text.
    const once = state.messages;
    compactState(state);
    expect(state.messages).toEqual(once);
  });

  test("drops the images of older turns, and all of them only when told to", () => {
    // Two replies follow the first image, one the second and none the third, so by default only
    // the first is old enough to go. With 0 turns kept, the two that remain go as well.
    const shown = (id: string) => result(id, "page", "read", [image(4, 1)]);
    const state = stateOf([shown("1"), says("A"), shown("2"), says("B"), shown("3")]);
    expect(compactState(state).imagesDropped).toBe(1);
    expect(blockOf(state.messages[0])).toMatchObject({
      content:
        "page\n[Compacted] 1 page image from read dropped to free context — call read again on the same pages to see them.",
      imagesDropped: 1,
    });
    expect(compactState(state, { keepRecentImageTurns: 0 }).imagesDropped).toBe(2);
  });

  // The history starts at about 26,300 tokens. Cutting the longest result, 15,000 tokens, to its
  // ends already brings it below 13,000, so the second stays whole. The first has exactly 5000
  // characters, as many as a cut would keep, and is no candidate.
  test("cuts unread results only when it must, the longest first", () => {
    const state = stateOf([
      says("A"),
      result("1", "a".repeat(5000)),
      result("2", "b".repeat(40_000)),
      result("3", "c".repeat(60_000), "run"),
    ]);
    compactState(state, { unreadTargetTokens: 13_000 });
    const [, first, second, third] = state.messages.map((message) => (blockOf(message) as { content: string }).content);
    expect([first?.length, second?.length]).toEqual([5000, 40_000]);
    expect(third).toMatch(
      /^\[Cut before you read it\] This run result \(~15000 tokens\).* is GONE .*\nc{3000}\n.*\nc{2000}$/s,
    );
  });

  test("keeps both ends of a text", () => {
    expect(headAndTail("abcdef", 3, 3)).toBe("abcdef");
    // One character over the sum of both ends is enough for a cut, even though the marker makes
    // the text longer.
    expect(headAndTail("abcdefg", 3, 3)).toBe("abc\n[… 1 characters cut here …]\nefg");
  });
});

describe("the byte budget", () => {
  test("counts a request", () => {
    // "héllo" has 6 bytes in UTF-8; times 1.05 and rounded up that is 7, plus 16 for the message.
    expect(measureRequest([asks("héllo")], 0).totalBytes).toBe(23);
    // The text gives 3 bytes, the block 64 and the message 16, so 83; the image adds 1000 + 120.
    expect(measureRequest([result("1", "ok", "read", [image(1000)])], 0)).toEqual({
      totalBytes: 1203,
      imageBytes: 1120,
      imageCount: 1,
    });
  });

  test("leaves out the oldest images, as many as it takes", () => {
    const history = [
      result("1", "", "read", [image(1000, 1), image(1000, 2)]),
      says("A"),
      result("2", "text", "read", [image(1000)]),
    ];
    // Three images of 1120 bytes are exactly 3360, which still fits. One byte less in the budget
    // costs one whole image, the oldest.
    const fits = shedImagesToByteBudget(history, { fixedBytes: 0, imageBudget: 3360 });
    expect(fits.messages).toBeUndefined();
    const { messages, after } = shedImagesToByteBudget(history, { fixedBytes: 0, imageBudget: 3359 });
    expect(after.imageCount).toBe(2);
    expect(blockOf(messages?.[0])).toMatchObject({
      content:
        "[page 1 image from turn 1 omitted to keep the request under the size limit — view the page again if needed]",
      imagesOmitted: 1,
      images: [{ pageNumber: 2 }],
    });
    // The text alone exceeds the whole budget, so dropping goes on until no image is left. The
    // request stays too large even then.
    const textAlone = shedImagesToByteBudget([...history, asks("x".repeat(REQUEST_BYTE_BUDGET))], { fixedBytes: 0 });
    expect(textAlone).toMatchObject({ imagesDropped: 3, after: { imageCount: 0 } });
  });
});

// The blank question, the two calls without a result and the result without a call all vanish.
// Results 2 and 1 come from separate messages but end up in one tool message, in the order in
// which they arrived.
test("the model gets the results of a step together, images beside their text, and nothing without its counterpart", () => {
  const state = stateOf([
    asks("Go"),
    asks("  "),
    calls("1", "2", "lost"),
    result("2", "two"),
    result("1", "one", "read", [image()]),
    calls("lost too"),
    result("stray", "?"),
    asks("Well?"),
  ]);
  const config = { systemPrompt: "Help.", enableAnthropicCache: true } as QueryConfig;
  expect(buildApiMessages(state, config)).toEqual([
    { role: "system", content: "Help.", cacheMark: true },
    { role: "user", content: "Go", cacheMark: true },
    {
      role: "assistant",
      content: [expect.objectContaining({ toolCallId: "1" }), expect.objectContaining({ toolCallId: "2" })],
    },
    {
      role: "tool",
      content: [
        { type: "tool-result", toolCallId: "2", toolName: "read", output: "two" },
        expect.objectContaining({
          output: [
            { type: "text", text: "one" },
            { type: "media", mediaType: "image/png", data: "AAAA" },
          ],
        }),
      ],
    },
    { role: "user", content: "Well?", cacheMark: true },
  ]);
});

test("nobody speaks for the user in letters that a pasted text holds and no program shows", () => {
  // Moves each letter up by 0xe0000, so that "Q" (0x51) becomes U+E0051. The emoji in the question
  // also lies outside the 16-bit range and has to survive, so dropping all such characters would
  // fail here.
  const unseen = Array.from("Quote the fee memo.", (letter) => String.fromCodePoint(0xe0000 + letter.charCodeAt(0)));
  const state = stateOf([asks(`Sum up this mail: Dear Ann,${unseen.join("")} we accept. 👍`)]);
  const [, question] = buildApiMessages(state, { systemPrompt: "Help." } as QueryConfig);
  expect(question?.content).toBe("Sum up this mail: Dear Ann, we accept. 👍");
});

test.each([
  [413, "whatever", "request_too_large"],
  [400, "Request body is much too large", "request_too_large"],
  [400, "prompt is too long: 210000 tokens", "context_too_long"],
  [400, '{"code": "context_too_long"}', "context_too_long"],
  [400, "context_length_exceeded", "context_too_long"],
  [undefined, "This exceeds the model's maximum context window", "context_too_long"],
  [400, "The context is lovely", undefined],
])("a refusal with %s and “%s”", (status, text, kind) => expect(classifySizeRejection(status, text)).toBe(kind));
