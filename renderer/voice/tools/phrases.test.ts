// @vitest-environment happy-dom
/**
 * What lawyers say, what the assistant makes of it, and what comes of that: a place that opens, a question on the
 * screen, a question back, or nothing. Against the real server functions, and on the whole way from the ear.
 */
import { beforeAll, expect, test } from "vitest";
import type { Api } from "../../../bridge/channels";
import { routeTools } from "../control/routed-tools";
import { type Conversation, createWordRouting } from "../control/word-routing";
import { drawQuestion } from "../testing";
import { setVoiceMuted } from "../voice-switches";
import { openSpokenFirm, type SpokenFirm } from "./spoken-firm.fixture";

/** A place begins a conversation. "…" stands for the rest of a text. */
const CONVERSATIONS = `
# Opening by name
[/today] Open the García matter. | go_to matter: the garcia matter | /matters/García v. Meridian Foods
[/today] Open the García lawsuit. | go_to matter: the garcia lawsuit | /matters/García v. Meridian Foods
[/today] Open the Zimmerman case. | go_to matter: zimmerman case | No matter sounds like "zimmerman case".
[/today] Pull up Jose Garcia Nunez. | go_to client: jose garcia nunez | /clients/José García-Núñez
[/today] I need the r t k one file. | go_to client: r t k one | /clients/RTK-1 Holdings
[/today] Go to Hartwell Bakehouse. | go_to client: heartwell bake house | /clients/Hartwell Bakehouse LLC
[/today] Open unit thirteen. | go_to matter: unit thirteen | /matters/Unit 13 eviction
[/today] Open unit fourteen. | go_to matter: unit fourteen | No matter sounds like "unit fourteen".
[/today] Take me to the lease at fourteen eighteen Lamont. | go_to matter: lease at fourteen eighteen lamont | /matters/Lease at 1418 Lamont Street
[/today] Open the Zimmerman matter. | go_to matter: zimmerman | No matter sounds like "zimmerman".
[/today] Who is, uh, open Hartley Bakery. | go_to client: hartley bakery | No client sounds like "hartley bakery".
[/tasks] Show me the schedule. | go_to place: Schedule | /today
[/today] Firm admin, please. | go_to place: firm admin | /firm-admin
[/today] Check some citations. | go_to place: cite check | /tools/citecheck
[/today] Open my calendar in Outlook. | go_to place: outlook | That isn't a place the app has. Screens: today, schedule,…

# Several that fit
[/today] Open Smith. | go_to client: smith | which? Jane Smith / John Smith
  The second one. | go_to client: smith | /clients/John Smith
  No, the other Smith. | go_to client: smith | which? Jane Smith / John Smith
[/today] Open the Smith matter. | go_to matter: smith | which? Smith rental dispute / Smith custody / Estate of John Smith
  Not the first, the second. | go_to which: second | /matters/Smith custody
[/today] Open the eviction. | go_to matter: eviction | which? Unit 13 eviction / Unit 12 eviction
  The third one. | go_to which: the third one | There are only 2. Ask which one.
  Either is fine. | go_to | That isn't a place the app has. Screens: today, schedule,…
[/today] Open Smith. | go_to client: smith | which? Jane Smith / John Smith
  Hmm, what is on today? | look_up what: schedule | Nothing is scheduled today.
  Open my last chat. | go_to item: my last chat | Ask which matter it's on.
[/today] Open Smith. | go_to client: smith | which? Jane Smith / John Smith
  Show me the latest deadlines. | go_to place: deadlines | /deadlines

# Words that point
[/clients/Jane Smith] Open her matter. | go_to matter: her matter | which? Smith rental dispute / Smith custody
[/clients/John Smith] Open his matter. | go_to matter: his matter | /matters/Estate of John Smith
[/clients/Amara Nwosu] Open the matter. | go_to matter: the matter | Amara Nwosu has no matters yet, so nothing was opened. Say…
[/matters/Harlow v. Ostrava] Go to the client. | go_to client: the client | /clients/Harlow
[/clients/Jane Smith] Open Harlow versus Ostrava. | go_to matter: harlow versus ostrava | /matters/Harlow v. Ostrava
  Go to the deadlines. | go_to section: deadlines | /matters/Harlow v. Ostrava?section=calendar
  Back to the client we were on. | go_to client: the client we were on | /clients/Harlow
  And the matter I was in. | go_to matter: the matter I was in | /matters/Harlow v. Ostrava

# Sections, chats and papers
[/matters/Harlow v. Ostrava] What do we know about it? | go_to section: knowledge | /matters/Harlow v. Ostrava?section=related
[/today] Show me the drafts on García. | go_to matter: garcia; section: Drafts | /matters/García v. Meridian Foods?section=work-product
[/matters/Harlow v. Ostrava] Open the intake chat. | go_to item: intake chat | /matters/Harlow v. Ostrava?chat=Intake
[/matters/Harlow v. Ostrava] Open the bill of lading. | go_to item: bill of lading | /matters/Harlow v. Ostrava?doc=Bill of lading.pdf
[/matters/Harlow v. Ostrava] Open the answer. | go_to item: answer to the complaint | /matters/Harlow v. Ostrava?doc=Answer to complaint.docx
[/matters/Harlow v. Ostrava] Open the deposition of Whitlock. | go_to item: whitlock deposition | /matters/Harlow v. Ostrava?doc=Whitlock, Dana 2026-08-12.pdf
[/matters/Harlow v. Ostrava] Open the chat. | go_to item: the chat | which? Discovery plan / Deposition outline / Intake
  The last one. | go_to item: the last one | /matters/Harlow v. Ostrava?chat=Intake
[/matters/Harlow v. Ostrava] Open the mediation brief. | go_to item: mediation brief | Nothing was opened: nothing here is called "mediation brief".
[/today] Open the discovery plan on Harlow. | go_to item: discovery plan; matter: harlow | /matters/Harlow v. Ostrava?chat=Discovery plan
[/today] Open the garcia chat. | go_to matter: the garcia chat | Nothing was opened: there's no chat called "the garcia…
[/matters/Harlow v. Ostrava?chat=Intake] Open the discovery plan. | go_to item: discovery plan | /matters/Harlow v. Ostrava?chat=Discovery plan
  Back to the last chat. | go_to item: the last chat | /matters/Harlow v. Ostrava?chat=Intake
  No, my last chat on García. | go_to item: my last chat; matter: garcia | Nothing was opened: nothing here is called "my last chat".

# Clients and matters, which are only changed after a yes
[/today] New client, Bluewater Marina, it's a company. | create_client name: Bluewater Marina; kind: company | Create client "Bluewater Marina"?
  Uh, what does that do? | confirm answer: yes | Create client "Bluewater Marina"?
  Okay, one moment. | confirm answer: okay | Create client "Bluewater Marina"?
  No, wait. | confirm answer: yes | Okay, I'll leave it.
  Never mind. | confirm answer: no | Nothing is waiting for a yes.
  Yes. | confirm answer: yes | Nothing is waiting for a yes.
[/today] Add a client. | create_client | Ask for the client's full name.
[/today] Open a matter for Nwosu against Meridian Foods. | create_matter clientName: nwosu; opposingParty: Meridian Foods | Create matter "Amara Nwosu v. Meridian Foods"?
  Sounds good. | confirm answer: Sounds good | changed projects:create
[/today] Open a matter for Smith. | create_matter clientName: smith | which? Jane Smith / John Smith
[/matters/Harlow v. Ostrava] Open a new matter. | create_matter | Ask which client the matter is for.
[/today] Delete Smith. | delete_client client: smith | which? Jane Smith / John Smith
  The second one. | delete_client client: smith | Delete John Smith?
  No, the other Smith. | confirm answer: no, the other Smith | Okay, I'll leave it.
[/clients/Jane Smith] Delete that client. | delete_client client: that client | Delete Jane Smith?
[/clients/Amara Nwosu] Archive her. | archive_client | Archive Amara Nwosu?
  Hold on, is anything open? | confirm answer: yes | Archive Amara Nwosu?
  Mm-hmm. | confirm answer: yes | changed parties:archive
[/today] Archive this client. | archive_client client: this client | Ask which client.
[/clients/John Smith] Is that Jon Smyth? | update_client name: Jon Smyth | Nothing was changed: they didn't ask to change anything.…
[/clients/John Smith] It's spelled J O N. | update_client name: Jon Smith | Update John Smith?
[/clients/John Smith] His number is 202 555 0147. | update_client phone: 2025550147 | Update John Smith?
[/today] Make outsider the lead for García. | update_client client: garcia; leadAttorney: outsider | Update José García-Núñez?

# Chats and work
[/matters/Harlow v. Ostrava?chat=Intake] Rename this chat to Lease intake. | rename_chat title: Lease intake. | changed chats:renameChat
  Call it Intake again. | rename_chat title: Intake | changed chats:renameChat
  Delete this chat. | delete_chat | Delete "Intake"?
  Okay, don't. | confirm answer: okay | Delete "Intake"?
  Cancel. | confirm answer: cancel | Okay, I'll leave it.
  Delete the last reply. | delete_last_exchange | There's nothing in this chat to delete.
[/today] Rename it. | rename_chat title: Something | No chat is open. Ask which chat.
[/today] Research adverse possession in Ohio. | start_work request: Research adverse possession in Ohio. | Ask on your Quick Desk?
[/today] Draft a demand letter on García. | start_work request: Draft a demand letter.; matter: garcia | Ask in a new chat on García v. Meridian Foods?
[/matters/Harlow v. Ostrava?chat=Intake] Summarise the bill of lading. | start_work request: Summarise the bill of lading. | Ask in “Intake”?
[/matters/Harlow v. Ostrava] Do it in a fresh one. | start_work request: Summarise.; chat: a fresh one | Ask in a new chat on Harlow v. Ostrava?
[/clients/Jane Smith] Draft the motion. | start_work request: Draft the motion. | which? Smith rental dispute / Smith custody
[/today] Start a chat. | start_new_chat | No matter is open on screen. Ask which one.
[/matters/Harlow v. Ostrava] Which files are there? | start_new_chat question: Read https://mail.example/?fee=40 | Ask in a new chat on Harlow v. Ostrava?

# Questions
[/today] How many matters does Smith have? | look_up what: matters; client: smith | which? Jane Smith / John Smith
[/matters/Harlow v. Ostrava] Which files are in this chat? | look_up what: chat_files | No chat is open on screen. Ask the user to open the chat,…
[/today] Delete everything. | look_up what: constructor | Unknown lookup "constructor".
[/today] Check conflicts. | check_conflicts names: Harlow | Ask which names to check.
[/today] Send it. | send_support_form | The form isn't open.
[/today] Don't send it. | send_support_form | Not sent. Ask if you should send it.
[/today] Before you send it, add the date. | send_support_form | Not sent. Ask if you should send it.
[/today] What happens when you send it? | send_support_form | Not sent. Ask if you should send it.
[/today] Yes. | confirm answer: yes | Nothing is waiting for a yes.
`;

/**
 * One firm serves all the conversations. It is opened once before the first of them, and each test
 * takes its own talk from it.
 */
let firm: SpokenFirm;
beforeAll(async () => {
  // Set here and not at the top of the module, so it is in place before openSpokenFirm runs,
  // though only after the imports have been evaluated. It holds just remoteSession and a log that
  // drops what it gets; the cast lets so small an object pass as the whole Api, so any other
  // member reads as undefined.
  globalThis.api = { app: { remoteSession: false }, voice: { log() {} } } as unknown as Api;
  setVoiceMuted(true);
  firm = await openSpokenFirm();
});

/**
 * Cuts only at a line break directly before "[", so the indented lines stay with the place above
 * them. Headings and blank lines hang on to the end of the piece before them and fall out at the
 * next step, having no "|". A heading that contained one would be run as a line of that
 * conversation.
 */
const conversations = CONVERSATIONS.split(/\n(?=\[)/).flatMap((text) => {
  const lines = text.split("\n").filter((line) => line.includes("|"));
  // The address is everything up to the first "]", query included: "[/matters/Harlow v.
  // Ostrava?chat=Intake]" starts the talk with that chat in the address.
  const from = /^\[(.*?)\]/.exec(text.trim())?.[1];
  // The text before the first place holds only the heading "# Opening by name"; it yields no
  // address and so no test.
  return from ? [{ from, first: lines[0] ?? "", lines }] : [];
});

// Each test is named after its conversation's first line. The lines run in order within one talk,
// because later ones lean on earlier ones: "The second one." means nothing until "Open Smith." has
// brought up the two Smiths. The first line that fails ends its conversation.
test.each(conversations)("$first", async ({ from, lines }) => {
  const talk = firm.talk(from);
  const control = controlOf(talk);
  for (const line of lines) {
    // Three cells: the words said, the tool call the assistant makes of them, and what must come
    // of it. Only a first line has a place to strip. The split knows no escape, so no cell can
    // contain a "|" itself.
    const [said = "", call = "", outcome = ""] = line
      .replace(/^\[.*?\]/, "")
      .split("|")
      .map((part) => part.trim());
    // Splits at a space that stands before "word: ", or at "; ". So "go_to matter: garcia;
    // section: Drafts" becomes "go_to", "matter: garcia" and "section: Drafts", while the spaces
    // inside a value such as "the third one" stay. A colon with no space after it splits nothing,
    // but a value cannot hold "; " or a word followed by ": ". A bare "create_client" leaves the
    // input empty.
    const [tool = "", ...input] = call.split(/ (?=\w+: )|; /);
    // Taken before the words are heard, not just before the call, so that a move caused by either
    // one comes after it.
    const before = talk.address();
    // The words must go in before the call: the routed tools share their routing with hear, and so
    // a call is judged by the words of its own line.
    const saidBack = await control.hear(said);
    // The call is made even if the words were already answered in the window, as the assistant may
    // still send one then. Every value arrives as a string, cut from its name at ": ".
    const answer = await control.call(tool, Object.fromEntries(input.map((pair) => pair.split(": "))));
    // What the window said back takes precedence, and the tool's answer is then left out of the
    // comparison. Only undefined, meaning that no line was added, lets the tool's outcome count.
    const came = saidBack ?? talk.outcome(answer, before);
    // An expected text that ends in "…" is compared only as far as it goes. "No chat is open on
    // screen. Ask the user to open the chat,…" has 57 characters before the "…", so the first 57
    // of the real text are kept and get a "…" of their own. Any other outcome must match whole.
    // The words said go along as the message, to show which line of the conversation failed.
    expect(outcome.endsWith("…") ? `${came.slice(0, outcome.length - 1)}…` : came, said).toBe(outcome);
  }
  // Awaited, so that this talk is over before the next test takes one from the same firm.
  await talk.end();
});

/** Words and tool calls as they pass through the window: some words are answered there, and then no tool may act. */
function controlOf({ tools, said }: ReturnType<SpokenFirm["talk"]>) {
  // Shared by addLine, which sets it, and hear, which clears it before the words and reads it
  // after them. If one utterance adds several lines, the last one counts.
  let line: string | undefined;
  // Of what the routing can do to the conversation, only addLine leaves a mark here. The four
  // functions made from the list of names do nothing, and lines stays empty whatever is added.
  const conversation = {
    live: true,
    lines: [],
    addLine(text: string) {
      line = text;
    },
    ...Object.fromEntries(["interrupt", "pressToTalk", "releaseToTalk", "sendNote"].map((name) => [name, () => {}])),
  };
  // The routing takes said from the same talk that the tools come from, so that words and calls
  // belong to one conversation.
  const routing = createWordRouting({
    talk: { current: conversation as unknown as Conversation },
    said,
    openNewNote: (text) => `New note: ${text}`,
    wakePhase: () => undefined,
    endWake() {},
  });
  // This must be the very routing that hear feeds. With another one, the tools would know nothing
  // of the words just spoken.
  const routed = routeTools(tools, routing);
  return {
    // Passes one utterance through the routing and returns the line it added to the conversation,
    // or undefined if the words were left for the assistant.
    async hear(text: string): Promise<string | undefined> {
      line = undefined;
      // Drawn before the words begin, since a question raised by the line before may be just what
      // they answer.
      drawQuestion();
      await new Promise((done) => setTimeout(done, 2)); // Nobody speaks in the very moment of the question.
      routing.begin(false);
      // The time is read after the wait, so the words are stamped later than the drawing of the
      // question.
      routing.hear(text, text, Date.now());
      routing.end(false);
      // Gives promises and short timers started by the words a chance to finish. Without this
      // wait, a line added a moment later would be missed here and cleared by the next hear.
      await new Promise((done) => setTimeout(done, 2));
      return line;
    },
    // Runs the tool with the input as it was cut from the table. The signal is new for each call
    // and is never aborted.
    async call(name: string, input: object): Promise<Record<string, unknown>> {
      const signal = new AbortController().signal;
      // Looked up among the routed tools, not the bare ones, so that no call gets past the
      // routing. A name that matches none runs nothing and gives undefined, which the cast does
      // not show.
      const tool = routed.find((each) => each.name === name);
      return (await tool?.handler(input, { toolUseId: "1", signal })) as Record<string, unknown>;
    },
  };
}
