import type { EngineMessage } from "../conversation";

type Messages = readonly EngineMessage[];

/**
 * Sums something up over a history, looking at each message once. Histories grow at their end and are replaced
 * as a whole otherwise, so what was summed before still holds; a long one is measured several times in every step.
 */
export function createRunningTotal<Total>(none: Total, add: (total: Total, message: EngineMessage) => Total) {
  const known = new WeakMap<Messages, { total: Total; count: number; last: EngineMessage | undefined }>();
  return (messages: Messages): Total => {
    const before = known.get(messages);
    const isGrown = before !== undefined && before.last === messages[before.count - 1];
    let total = isGrown ? before.total : none;
    for (let index = isGrown ? before.count : 0; index < messages.length; index++) {
      total = add(total, messages[index] as EngineMessage);
    }
    known.set(messages, { total, count: messages.length, last: messages.at(-1) });
    return total;
  };
}
