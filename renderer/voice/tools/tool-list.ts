/**
 * What the voice assistant can do in the application. The gateway's instructions teach the model the arguments; the
 * handlers read no others.
 */
export const VOICE_TOOLS = [
  { name: "whats_on_screen", takes: [], description: "What the user is looking at right now." },
  {
    name: "go_to",
    takes: ["which", "place", "client", "matter", "section", "item"],
    description: "Open a screen, a client, a matter, a section of a matter, or a chat, draft or file on a matter.",
  },
  { name: "look_up", takes: ["what", "client", "matter"], description: "Read-only answers about the firm's data." },
  {
    name: "start_work",
    takes: ["request", "matter", "chat"],
    description: "Confirm where longer work goes (matter and chat), then do it; the answer appears in that chat.",
  },
  {
    name: "start_new_chat",
    takes: ["matter", "question"],
    description: "Open a new chat on a matter, optionally with a first question.",
  },
  { name: "delete_chat", takes: ["chat", "matter"], description: "Delete a chat, after the user confirms." },
  {
    name: "open_support_form",
    takes: ["kind", "details", "category"],
    description: "Open the form that sends a message to Tolvo's support team.",
  },
  {
    name: "fill_support_form",
    takes: ["details", "category", "screenshot"],
    description: "Fill in or change the open support form.",
  },
  {
    name: "send_support_form",
    takes: [],
    description: "Send the open support form, once the user has said to.",
  },
  { name: "cancel_support_form", takes: [], description: "Close the open support form without sending it." },
  {
    name: "note_missing_feature",
    takes: ["feature"],
    description: "Record something the user asked for that you can't do yet.",
  },
  {
    name: "rename_chat",
    takes: ["title", "chat", "matter"],
    description: "Rename the open chat, or one named on the matter.",
  },
  {
    name: "delete_last_exchange",
    takes: [],
    description: "Delete the newest question and reply in the open chat, after the user confirms.",
  },
  {
    name: "confirm",
    takes: ["answer"],
    description: "The user's yes or no to the confirm on screen.",
    // It answers when the change is made, or has failed.
    timeoutMs: 120_000,
  },
  {
    name: "check_conflicts",
    takes: ["names"],
    description: "Check names against the firm's existing matters.",
  },
  {
    name: "create_client",
    takes: ["name", "kind", "primaryContact", "email", "phone", "status", "leadAttorney"],
    description: "Create a new client, after the user confirms.",
  },
  {
    name: "delete_client",
    takes: ["client"],
    description: "Delete a client (30 days, restorable), after the user confirms.",
  },
  { name: "archive_client", takes: ["client"], description: "Archive a client, after the user confirms." },
  {
    name: "update_client",
    takes: ["client", "name", "primaryContact", "email", "phone", "address", "status", "leadAttorney"],
    description: "Change an existing client's details, after the user confirms.",
  },
  {
    name: "create_matter",
    takes: ["clientName", "matterName", "opposingParty", "description"],
    description: "Create a new matter for a client, after the user confirms.",
  },
] as const;

/**
 * A union with one member for each row. It depends on the table's `as const`: without that, the
 * names would be plain `string` and the arguments string lists, and none of the types below could
 * tell one tool from another.
 */
type VoiceToolRow = (typeof VOICE_TOOLS)[number];
/**
 * Grows with the table. A new row therefore also asks for a new handler wherever the full
 * `Handlers` is built, and the type check fails until there is one.
 */
type VoiceToolName = VoiceToolRow["name"];
/**
 * Picks the row with this name and makes a union of what it takes: "rename_chat" gives "title",
 * "chat" or "matter". A row that takes nothing gives `never`, so its `Given` has no keys and a
 * handler can't read an argument that isn't in the table.
 */
type Taken<Name extends VoiceToolName> = Extract<VoiceToolRow, { name: Name }>["takes"][number];

/** The arguments as texts; one that was not given, or is no text, is empty. */
export type Given<Name extends VoiceToolName> = Readonly<Record<Taken<Name>, string>>;
/** What the model reads: what was done, or what to say and ask. */
export type ToolAnswer = Record<string, unknown>;
/**
 * `given` has the row's arguments as trimmed texts and is enough for most uses. `input` is the
 * same call as the model sent it, unchecked, for a value that isn't text, such as the boolean
 * `screenshot` of "fill_support_form"; a handler must test its type before using it. The answer
 * may come at once or as a promise.
 */
export type Handler<Name extends VoiceToolName> = (
  given: Given<Name>,
  input: Readonly<Record<string, unknown>>,
) => Promise<ToolAnswer> | ToolAnswer;
/**
 * Ties each name to a handler with that row's own arguments. By default it asks for the whole
 * table; a module that makes only some of the tools names them, as `Handlers<SupportTools>` does,
 * and the parts are then spread together into the whole.
 */
export type Handlers<Name extends VoiceToolName = VoiceToolName> = { [Each in Name]: Handler<Each> };
