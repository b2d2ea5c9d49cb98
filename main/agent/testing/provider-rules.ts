/*
 * Turns a model request into its wire form and throws at the first rule its messages break. One
 * pass checks whose turn it is, blank content and tool answers, and hands the calls of each
 * message on to the next, which has to answer them. After the pass no call may be left open, and a
 * closing assistant text may not end in white space.
 */
import type Anthropic from "@anthropic-ai/sdk";
import { toWireRequest } from "../gateway/anthropic-wire";
import type { ModelRequest } from "../model";

/** Refuses what the provider would refuse: with one such message in it a conversation can never go on. */
export function requireAcceptable(request: ModelRequest): void {
  const { messages } = toWireRequest("model", request);
  const ids = new Set<string>();
  let open: string[] = [];
  messages.forEach(({ role, content }, index) => {
    const blocks = content as Anthropic.ContentBlockParam[];
    require(role === (index % 2 === 0 ? "user" : "assistant"), `message ${index} is from ${role}`);
    require(blocks.length > 0, `message ${index} is empty`);
    const results = blocks.filter((block) => block.type === "tool_result").map((block) => block.tool_use_id);
    // Both lists are sorted, so answers may come in another order than the calls: b, a against a,
    // b passes. A missing, doubled or unasked answer does not.
    require(results.toSorted().join() === open.toSorted().join(), `calls ${open} are answered by ${results}`);
    require(blocks
      .slice(0, results.length)
      .every((block) => block.type === "tool_result"), `message ${index} has text before its results`);
    open = blocks.filter((block) => block.type === "tool_use").map((block) => block.id);
    for (const id of open) {
      require(!ids.has(id), `call ${id} appears twice`);
      ids.add(id);
    }
    for (const block of blocks)
      require(block.type !== "text" || block.text.trim() !== "", `message ${index} has a blank text`);
  });
  require(open.length === 0, `calls ${open} have no answer`);
  const last = messages.at(-1);
  const lastText = (last?.content as Anthropic.ContentBlockParam[] | undefined)?.at(-1);
  if (last?.role === "assistant" && lastText?.type === "text") {
    require(lastText.text === lastText.text.trimEnd(), "the text to go on from ends in white space");
  }
}

function require(holds: boolean, problem: string): void {
  if (!holds) throw new Error(`The provider refuses this: ${problem}.`);
}
