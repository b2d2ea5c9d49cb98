/** What the model and the user read when a reply hit the output ceiling. */

export const OUTPUT_TRUNCATED_NOTE =
  '\n\n---\n**I hit a per-step output limit partway through writing.** What I finished before is kept — the file I was writing was NOT saved. Say "continue" and I\'ll pick up where I left off, writing in smaller sections.';
/**
 * The blank line before the rule matters in Markdown: dashes directly under a line of text would
 * turn that text into a heading.
 */
export const ANSWER_TRUNCATED_NOTE =
  '\n\n---\n**I hit an output limit before finishing this answer.** Say "continue" and I\'ll pick up where I left off.';

/**
 * Only the exact name "writeFile" brings the remark about the unwritten file and the advice to go
 * on with append: true. Any other tool name, even an empty one, gets the general advice to split
 * the work into smaller calls.
 */
export function truncationNudge(toolName: string): string {
  const isWriting = toolName === "writeFile";
  const written = isWriting ? " and the file was NOT written" : "";
  const guidance = isWriting
    ? "Write the file in smaller sections instead: call writeFile with the FIRST section now, then make additional writeFile calls with append: true for each following section (keep each call to a few thousand words), then continue the task."
    : "Break the work into smaller steps with shorter tool arguments, splitting it across multiple calls, then continue the task.";
  return `[System: Your last output was cut off at the per-step output-token ceiling while composing a ${toolName} tool call. The truncated call was DISCARDED — it did not execute${written}. Do not retry the identical call. ${guidance}]`;
}
