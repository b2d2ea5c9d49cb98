/** Keeps what the window's voice code notes down while it is being tuned. */
import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs";
import { join } from "node:path";

const MAX_LINE_CHARS = 20_000;
const MAX_FILE_BYTES = 5 * 1024 ** 2;

export function createVoiceLog(folder: string, now = () => new Date()): (line: unknown) => void {
  const file = join(folder, "voice.log");
  return (line) => {
    if (typeof line !== "string" || line.length > MAX_LINE_CHARS) return;
    try {
      mkdirSync(folder, { recursive: true });
      const found = statSync(file, { throwIfNoEntry: false });
      if (found && found.size > MAX_FILE_BYTES) renameSync(file, `${file}.old`);
      appendFileSync(file, `${now().toISOString()} ${line}\n`);
    } catch {
      // A full disk must not disturb a conversation.
    }
  };
}
