/** A firm whose people, matters and chats are easily confused, and a window that remembers where it was led. */
import { getFunctionName } from "convex/server";
import { api as backend } from "../../../backend/_generated/api";
import { openFirm, type Person } from "../../../backend/firm.fixture";
import { answerVoiceConfirm, pendingConfirm } from "../confirmation/pending";
import { drawQuestion } from "../testing";
import { createTrails } from "./recent-places";
import { readScreen } from "./screen-address";
import { createVoiceTools } from "./voice-tools";
import type { SaidWords, VoiceWorld } from "./world";

/**
 * Each key becomes a client and its list the matters opened for that client. Many names overlap on
 * purpose of the lookup: two clients share "Smith", two matters differ only in 12 and 13, one
 * client has accents and a hyphen, and one has no matter at all.
 */
const CLIENTS = {
  "José García-Núñez": ["García v. Meridian Foods"],
  "John Smith": ["Estate of John Smith"],
  "Jane Smith": ["Smith custody", "Smith rental dispute"],
  "RTK-1 Holdings": ["Unit 12 eviction", "Unit 13 eviction"],
  "Hartwell Bakehouse LLC": ["Lease at 1418 Lamont Street"],
  "Amara Nwosu": [],
};
/**
 * All three are created on the Harlow matter, so a chat title alone is enough for `addressOf` to
 * find its id.
 */
const CHATS = ["Intake", "Deposition outline", "Discovery plan"];

export type SpokenFirm = Awaited<ReturnType<typeof openSpokenFirm>>;

/**
 * Fills the backend as the lead, one call after the other, and keeps the name of what it made
 * under its id. The result is the firm plus `talk`. Several talks share the backend and the names,
 * but each has its own address, words, notes and trails.
 */
export async function openSpokenFirm() {
  const firm = await openFirm();
  const lead = firm.as("lead");
  const { organizationId } = firm;
  // Keyed by id, since ids are unique and names need not be. `readable` goes from id to name and
  // `addressOf` from name to id, so whatever a test wants to write in an address must be entered
  // here.
  const names = new Map<string, string>([
    [firm.partyId, "Harlow"],
    [firm.matterId, "Harlow v. Ostrava"],
  ]);
  for (const [name, matters] of Object.entries(CLIENTS)) {
    const client = { organizationId, name, entityType: "individual", clientStatus: "active" } as const;
    const conflictResolution = "For this test.";
    const made = await lead.mutation(backend.clients.createWithOptionalMatter, { ...client, conflictResolution });
    // Without a `partyId` the matters below would have no client to belong to, so the setup stops
    // here and says which name was at fault.
    if (!("partyId" in made)) throw new Error(`${name} is in conflict.`);
    names.set(made.partyId, name);
    for (const matter of matters) {
      const opened = { organizationId, name: matter, clientPartyId: made.partyId, conflictResolution };
      const answer = await lead.mutation(backend.projects.create, opened);
      if ("matterId" in answer) names.set(answer.matterId, matter);
    }
  }
  for (const title of CHATS) {
    names.set(await lead.mutation(backend.chats.createChat, { matterId: firm.matterId, title }), title);
  }
  const paper = { organizationId, matterId: firm.matterId, sizeBytes: 1, status: "ready", updatedAt: 1 } as const;
  for (const [filename, documentClass] of [
    ["Bill of lading.pdf"],
    ["Answer to complaint.docx"],
    ["Whitlock, Dana 2026-08-12.pdf", "deposition"],
    ["084-1 Whitlock declaration.pdf", "declaration"],
    ["Whitlock summary.docx"],
  ] as const) {
    // A row with one entry leaves `documentClass` undefined, and `manifestLite` with it.
    // "Whitlock, Dana 2026-08-12.pdf" gets `{ documentClass: "deposition" }`, while "Whitlock
    // summary.docx" gets none.
    const manifestLite = documentClass && { documentClass };
    const document = {
      ...paper,
      filename,
      manifestLite,
      fileType: "pdf",
      source: "upload",
      storageKey: filename,
    } as const;
    const id = await firm.backend.run((ctx) =>
      ctx.db.insert("documents", { ...document, uploadedBy: firm.people.lead }),
    );
    names.set(id, filename);
  }

  /** "/matters/Harlow v. Ostrava?chat=Intake" for an address with ids, and the other way round. */
  const readable = (address: string) => [...names].reduce((text, [id, name]) => text.replace(id, name), address);
  // Longer names go first because short ones are contained in them. If "Harlow" were replaced
  // before "Harlow v. Ostrava", the client's id would be followed by a stray " v. Ostrava" and the
  // matter's id would not appear.
  const addressOf = (text: string) =>
    [...names].sort(([, a], [, b]) => b.length - a.length).reduce((path, [id, name]) => path.replace(name, id), text);

  /** A conversation of one person that begins on this screen. */
  function talk(from: string, person: Person = "lead") {
    const server = firm.as(person) as unknown as VoiceWorld["server"]; // the same calls, typed for tests
    let address = addressOf(from);
    const said: { current: readonly SaidWords[] } = { current: [] };
    let changes: string[] = [];
    const notes: string[] = [];
    const trails = createTrails();
    // Worked out anew from `address` on each call, so a tool sees the place it has just gone to.
    // The host only makes a bare path parseable, and `decodeURI` undoes the escaping that `URL`
    // applies to spaces and accents in the path.
    const screen = () => {
      const { pathname, search } = new URL(address, "http://localhost");
      return readScreen({ pathname: decodeURI(pathname), search });
    };
    let isHeld = false;
    // Keeps the promise of `VoiceWorld.go`: when text is held it answers false and the address
    // stays. The address must be set before the visit is recorded, because `screen()` reads it.
    const go = (to: string) => {
      if (isHeld) return false;
      address = to;
      trails.visit(screen(), undefined);
      return true;
    };
    // Enters the first screen in the trails, as if the person had walked there.
    go(address);
    const tools = createVoiceTools({
      server: {
        query: server.query,
        mutation(change, ...args) {
          // Noted before the call is made, so a change that the backend refuses is listed too.
          changes.push(getFunctionName(change));
          return server.mutation(change, ...args);
        },
      },
      organizationId: () => organizationId,
      screen,
      go,
      said: () => said.current,
      deliver: (note) => notes.push(note),
      trails,
    });
    return {
      tools,
      said,
      notes,
      go: (to: string) => go(addressOf(to)),
      hear: async (text: string) => {
        drawQuestion();
        await new Promise((done) => setTimeout(done, 2)); // Nobody speaks in the very moment of the question.
        // Keeps at most three utterances, the oldest first, as `VoiceWorld.said` promises: a
        // fourth pushes out the first.
        said.current = [...said.current, { text, at: Date.now() }].slice(-3);
      },
      // Calls a tool by name as a conversation would, with a signal that nobody aborts. A wrong
      // name throws, so a typing error in a test can't pass for an answer.
      call: async (name: string, input: object = {}) => {
        const tool = tools.find((each) => each.name === name);
        if (!tool) throw new Error(`There is no tool ${name}.`);
        const signal = new AbortController().signal;
        return (await tool.handler(input, { toolUseId: "1", signal })) as Record<string, unknown>;
      },
      /** What came of it since the last look: a question on the screen, a change, another place, or words. */
      outcome: (answer: Record<string, unknown>, before: string) => {
        // The list is taken and emptied, so the next look reports only newer changes. A change
        // outranks an open question, a question outranks a new place, and the tool's own words
        // come last. `before` is an earlier result of `address()`, with ids in it.
        const made = changes;
        changes = [];
        if (made.length > 0) return `changed ${made.join(", ")}`;
        const confirm = pendingConfirm();
        if (confirm) return confirm.title;
        if (address !== before) return readable(address);
        return Array.isArray(answer.askWhich)
          ? `which? ${answer.askWhich.join(" / ")}`
          : String(answer.message ?? answer.note);
      },
      address: () => address,
      /** From now on the screen has text that isn't saved. */
      hold: () => {
        // Nothing in this talk sets it back, so from here on each `go` answers false.
        isHeld = true;
      },
      // Answers an open question with no. `pendingConfirm` isn't bound to one talk, so a question
      // left open could turn up in the outcome of the next.
      end: () => answerVoiceConfirm(false),
    };
  }
  return { ...firm, talk };
}
