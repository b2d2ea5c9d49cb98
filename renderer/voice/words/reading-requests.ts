/** What somebody asks of the reading itself, as in "read that aloud"; anything longer is meant for the assistant. */
export type VoiceCommand = "read-all" | "read-short" | "silent" | "stop-talk" | "stop-reading";

const COMMANDS: readonly [VoiceCommand, RegExp][] = [
  [
    "silent",
    /\b(?:stop (?:talking|reading) to me|don't read|no (?:more )?voice|be silent|silent mode|go quiet|just (?:show|type) it)\b/,
  ],
  [
    "read-all",
    /\b(?:(?:read|say) (?:it|that|this|the (?:whole thing|whole answer|whole reply|full thing|full answer|full reply)) (?:all|in full|out in full)|read (?:it|that) all|read (?:the )?(?:whole|full|entire) (?:thing|answer|reply|response)|read everything)\b/,
  ],
  [
    "read-short",
    /\b(?:(?:read|say) (?:that|it|this)(?: (?:back|again|out|aloud|to me))?|what did (?:you|it) say|(?:turn on|use) (?:the )?(?:voice|speaking)|talk to me)\b/,
  ],
  ["stop-talk", /\b(?:stop listening|stop talk mode|i'm done talking|end talk mode)\b/],
  ["stop-reading", /^(?:stop|stop reading|stop it|quiet|be quiet|enough|that's enough|okay stop|ok stop|hush|pause)$/],
];
const MOST_WORDS = 8;

export function voiceCommand(said: string): VoiceCommand | undefined {
  const words = said
    .toLowerCase()
    .replace(/’/g, "'")
    .replace(/[^a-z' ]+/g, " ")
    .replace(/ +/g, " ")
    .trim();
  if (!words || words.split(" ").length > MOST_WORDS) return undefined;
  return COMMANDS.find(([, pattern]) => pattern.test(words))?.[0];
}
