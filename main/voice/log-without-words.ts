/**
 * The log for tuning the voice in development builds: it keeps how long something was, and what was said only on
 * request.
 */
import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs";
import { join } from "node:path";

const MAX_LINE_CHARS = 20_000;
const MAX_FILE_BYTES = 5 * 1024 ** 2;

/** `keepsWords` for what people said, and not only how long it was. */
export function createVoiceLog(
  folder: string,
  { keepsWords = false, now = () => new Date() } = {},
): (line: unknown) => void {
  const file = join(folder, "voice.log");
  return (line) => {
    if (typeof line !== "string" || line.length > MAX_LINE_CHARS) return;
    try {
      mkdirSync(folder, { recursive: true });
      const found = statSync(file, { throwIfNoEntry: false });
      if (found && found.size > MAX_FILE_BYTES) renameSync(file, `${file}.old`);
      appendFileSync(file, `${now().toISOString()} ${keepsWords ? line : withoutWords(line)}\n`);
    } catch {
      // Neither a full disk nor a broken line may disturb a conversation.
    }
  };
}

function withoutWords(line: string): string {
  const { words = {}, ...rest } = JSON.parse(line) as { words?: Record<string, string> };
  const lengths = Object.entries(words).map(([name, text]) => [name, String(text).length]);
  return JSON.stringify({ ...rest, ...Object.fromEntries(lengths) });
}
