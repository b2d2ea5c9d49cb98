/** What somebody asks of the reading itself, as in "read that aloud"; anything longer is meant for the assistant. */
type VoiceCommand = "read-all" | "read-short" | "silent" | "stop-talk" | "stop-reading";

/** Said around a command. With any other words it is none: "Why did he say that?" is a question for the assistant. */
const BEFORE =
  "um|uh|so|well|yes|please|can you|could you|would you|will you|i want you to|switch to|tolvo|hey|ok|okay|no|sorry|wait|now|just|and|then";
const AFTER =
  "please|now|again|back|out|loud|aloud|for me|to me|it|that|this|all|anything|any ?more|just now|thanks|thank you|tolvo";
const command = (phrases: string): RegExp => new RegExp(`^(?:(?:${BEFORE}) )*(?:${phrases})(?: (?:${AFTER}))*$`);

const COMMANDS: readonly [VoiceCommand, RegExp][] = [
  [
    "silent",
    command(
      "stop (?:talking|reading) to me|don't read|no (?:more )?voice|be silent|silent mode|go quiet|just (?:show|type) it",
    ),
  ],
  [
    "read-all",
    command(
      "(?:read|say) (?:it|that|this|the (?:whole|full) (?:thing|answer|reply))(?: (?:to|for) me)? (?:all|in full|out in full)|read (?:the )?(?:whole|full|entire) (?:thing|answer|reply|response)|read everything",
    ),
  ],
  [
    "read-short",
    command(
      "(?:read|say) (?:that|it|this)|what did (?:you|it)(?: just)? say|(?:turn on|use) (?:the )?(?:voice|speaking)|talk to me",
    ),
  ],
  ["stop-talk", command("stop listening|stop talk mode|i'm done talking|end talk mode")],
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
