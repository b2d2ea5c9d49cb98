/*
 * Runs whole conversations against a scripted model and checks that they keep getting answers once
 * their history has outgrown a limit. The scripts stand for providers that count more strictly
 * than the engine: they measure the request as JSON and fail with a ModelCallError when it is too
 * long. Each test builds its own clock, model and conversation, sends its messages one after the
 * other, and reads the stop reason from the last update. What is counted along the way, such as
 * refusals or sizes, shows whether the history was shortened early enough and without losing what
 * the next answer needs.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { z } from "zod";
import { measureRequest, REQUEST_BYTE_BUDGET } from "./history/byte-budget";
import { estimateContextTokens } from "./history/estimate";
import { ModelCallError } from "./model";
import { createConversation } from "./testing/conversation";
import { createScriptedModel, createTestClock } from "./testing/script";
import { buildTool } from "./tool";
import { ToolRegistry } from "./tool-registry";

beforeEach(() => {
  for (const method of ["log", "warn", "error"] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

test("a conversation of plain text goes on when the model counts more tokens than we do", async () => {
  const clock = createTestClock();
  const tooLong = new ModelCallError("prompt is too long", { statusCode: 400 });
  // One message has 37 × 50 = 1,850 characters, so refusals begin after some twenty messages. At
  // four characters a token, 40,000 characters are only 10,000 tokens, half of the window that the
  // conversation is given.
  const model = createScriptedModel(
    ({ messages }) => ({ steps: [JSON.stringify(messages).length > 40_000 ? { fail: tooLong } : { text: "Noted." }] }),
    clock,
  );
  const talk = createConversation(model, clock, { maxContextTokens: 20_000 });
  for (let message = 1; message <= 100; message++) {
    await talk.say("The tenant may renew the lease once. ".repeat(50));
    expect(talk.updates.at(-1)).toMatchObject({ stopReason: "end_turn" });
  }
});

// The second column is the window that the refusal states. It has to be told apart from the other
// numbers in the text, such as 13462 or the sum 11240 + 2333. The last refusal states none, so
// nothing can be learned from it.
test.each([
  ["prompt is too long: 13462 tokens > 12000 maximum", 12_000],
  ["This model's maximum context length is 12,000 tokens. However, your messages resulted in 13462 tokens.", 12_000],
  ["input length and `max_tokens` exceed context limit: 11240 + 2333 > 12000", 12_000],
  ["prompt is too long", undefined],
])("a smaller window is learned from one refusal: %s", async (refusal, window) => {
  const clock = createTestClock();
  let refusals = 0;
  const model = createScriptedModel(({ messages }) => {
    if (JSON.stringify(messages).length < 12_000 * 4) return { steps: [{ text: "Noted." }] };
    refusals++;
    return { steps: [{ fail: new ModelCallError(refusal, { statusCode: 400 }) }] };
  }, clock);
  const learned: number[] = [];
  const onSmallerWindow = (tokens: number) => void learned.push(tokens);
  const talk = createConversation(model, clock, { maxContextTokens: 20_000, onSmallerWindow });
  for (let message = 1; message <= 100; message++) {
    await talk.say("The tenant may renew the lease once. ".repeat(50));
    // A gateway that doesn't know it either goes on saying what it assumes.
    talk.engine.setMaxContextTokens(20_000);
    expect(talk.updates.at(-1)).toMatchObject({ stopReason: "end_turn" });
  }
  // The callback must have fired exactly once: a second entry would mean that the window was
  // learned again after the engine had been told 20,000 once more.
  expect(learned).toEqual(window ? [window] : []);
  // Without a stated window the same limit may be hit again, so the refusals are counted only
  // where a number was given.
  if (window) expect(refusals).toBe(1);
});

test("a long answer is still known when the next message speaks of it", async () => {
  const clock = createTestClock();
  const known: boolean[] = [];
  const model = createScriptedModel(({ messages }) => {
    const answers = known.length;
    // The first call has no earlier answer to look for. Each later one must find the opening words
    // of the answer just before it, however much older text was dropped.
    known.push(answers === 0 || JSON.stringify(messages).includes(`Answer ${answers}.`));
    // An answer has about 37 × 600 = 22,200 characters. At four characters a token, four of them
    // outgrow the window of 20,000, so the last questions can't be sent with the full history.
    return { steps: [{ text: `Answer ${known.length}. ${"The tenant may renew the lease once. ".repeat(600)}` }] };
  }, clock);
  const talk = createConversation(model, clock, { maxContextTokens: 20_000 });
  for (let message = 1; message <= 5; message++) await talk.say("Say it in other words.");
  // Comparing with exactly five entries also shows that no question needed a second call.
  expect(known).toEqual(Array(5).fill(true));
});

test("two thousand questions about large documents with images all get their answer", async () => {
  const clock = createTestClock();
  const image = { mediaType: "image/png", data: "A".repeat(400_000), pageNumber: 1 };
  const text = "The tenant may renew the lease once. ".repeat(1000);
  const toolRegistry = new ToolRegistry();
  toolRegistry.register(
    buildTool({
      name: "viewDocument",
      isReadOnly: true,
      isConcurrencySafe: true,
      inputSchema: () => z.object({ path: z.string() }),
      async *call() {
        yield { stage: "viewing" };
        return { text, images: [image] };
      },
    }),
  );

  let largest = { tokens: 0, bytes: 0 };
  // The script uses talk before the line that declares it. That works because it runs only when
  // the first message is sent, and by then talk is set.
  const model = createScriptedModel((request, call) => {
    const messages = talk.engine.getMessages();
    largest = {
      tokens: Math.max(largest.tokens, estimateContextTokens(messages)),
      bytes: Math.max(largest.bytes, measureRequest(messages, 0).totalBytes),
    };
    // What the newest document says must have reached the model.
    if (call % 2 === 1) expect(request.messages.at(-1)?.content).toMatchObject([{ output: [{}, { type: "media" }] }]);
    // Even calls ask for the document and odd ones answer from it, so each question takes two
    // calls.
    return call % 2 === 0
      ? { steps: [{ text: "I look at it. " }, { tool: "viewDocument", input: { path: `Exhibit ${call}.pdf` } }] }
      : { steps: [{ text: "It ends on the first of May, unless the tenant renews it in writing." }] };
  }, clock);
  const talk = createConversation(model, clock, { toolRegistry });

  for (let question = 1; question <= 2000; question++) {
    await talk.say(`What does exhibit ${question} say?`);
    expect(talk.updates.at(-1)).toMatchObject({ stopReason: "end_turn" });
    // Two calls a question would otherwise leave thousands of recorded requests with large images
    // in memory.
    model.requests.length = 0;
  }
  expect(largest.tokens).toBeLessThanOrEqual(170_000);
  expect(largest.bytes).toBeLessThan(REQUEST_BYTE_BUDGET);
});

test("one long turn of reading goes on when the provider counts far more than we do", async () => {
  const clock = createTestClock();
  const toolRegistry = new ToolRegistry();
  toolRegistry.register(
    buildTool({
      name: "readDocument",
      isReadOnly: true,
      isConcurrencySafe: true,
      inputSchema: () => z.object({ path: z.string() }),
      async *call() {
        yield { stage: "reading" };
        // A result has 20 × 1,500 = 30,000 characters, which the script counts as 15,000 tokens.
        // Five of them make 20,000 + 75,000 = 95,000; a sixth one in full would pass the limit of
        // 100,000.
        return { text: "§ 4(b)(ii): 12,5 %; ".repeat(1500) };
      },
    }),
  );
  let refusals = 0;
  const model = createScriptedModel(({ messages }, call) => {
    // Twice our own count, and 20,000 for prompt and tools.
    const inputTokens = 20_000 + JSON.stringify(messages).length / 2;
    if (inputTokens > 100_000) {
      refusals++;
      return { steps: [{ fail: new ModelCallError("prompt is too long", { statusCode: 400 }) }] };
    }
    const usage = { inputTokens, outputTokens: 10 };
    return call < 60
      ? { steps: [{ tool: "readDocument", input: { path: `${call}.pdf` } }], usage }
      : { steps: [{ text: "All of them say the same." }], usage };
  }, clock);
  const talk = createConversation(model, clock, { toolRegistry, maxContextTokens: 100_000 });
  await talk.say("What do the contracts say?");
  expect(talk.updates.at(-1)).toMatchObject({ stopReason: "end_turn" });
  // With some sixty documents in one turn, a refusal for every few results would show that the
  // engine learns nothing from the usage it gets or from the refusals before.
  expect(refusals).toBeLessThan(3);
});
