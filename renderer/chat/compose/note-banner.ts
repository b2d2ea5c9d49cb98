/** When Tolvo reads a note sent into its running answer: now, or after the document or step it is busy with. */
import type { ChatMessage } from "../message/message-text";

/** What a running step is making, for the line that says when the user's note will be read. */
const WRITE_TOOL_COPY: Record<string, string> = {
  writeFile: "the document",
  run: "the current step",
  useSkill: "the current step",
  remember: "a note to memory",
  savePlaybook: "the playbook",
  updateContactCard: "the contact card",
  proposeCalendarEvents: "the calendar entries",
  corpusScan: "the file scan",
  write_document: "the document",
  revise_document: "the document",
};

export function noteBanner({ content }: Pick<ChatMessage, "content">): string {
  const step = Array.isArray(content) ? content.findLast((block) => block.type === "tool_call") : undefined;
  const isMaking = step?.status === "running" && Object.hasOwn(WRITE_TOOL_COPY, step.toolName);
  return isMaking
    ? `Finishing ${WRITE_TOOL_COPY[step.toolName]}, then your note.`
    : "Your note is in — Tolvo is picking it up now.";
}
