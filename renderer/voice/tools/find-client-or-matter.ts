/** Turns loosely spoken words into one client or matter, or into what the model has to ask. */
import { chatName } from "../../platform/matter/chat-name";
import { soundAlike } from "../words/compare-heard-names";
import { meansAnyMatter, meansTheOneOnScreen, meansWhereTheyWere, withoutKind } from "../words/references";
import { createTies, TIE_HELP } from "./asked-which-one";
import { type Match, nameOf, pick, type Ranked, rank } from "./best-match";
import { type Chat, type Client, createRecords, type Matter, whenOf } from "./records";
import type { ToolAnswer } from "./tool-list";
import type { VoiceWorld } from "./world";

/**
 * Heard words are ranked against the firm's names, and the outcome is one row, a tie or none.
 * Lookups try the cheapest meaning first: words that point at an earlier page or the screen, then
 * names. `choose` decides between close names and remembers through `ties` what was asked, so a
 * later "the second one" can settle it. When no single row comes out, `refuse` turns the match
 * into an answer for the model, with names to choose from or close names of other kinds.
 */
type Named = { name: string };
export type Kind = "client" | "matter" | "chat";
export type Finder = ReturnType<typeof createFinder>;

export function createFinder(world: VoiceWorld) {
  const records = createRecords(world);
  // Made once per finder and shared by its lookups, so a question raised by one tool call can be
  // settled in the next.
  const ties = createTies(world);
  const { clients, matters, openableMatters } = records;

  /**
   * One of those that fit. A tie that the user was asked about is settled by "the second one". Names that sound alike
   * are asked about too, but only once: then the model has heard which.
   */
  const choose = <Row extends { _id: string }>(ranked: readonly Ranked<Row>[]): Match<Row> => {
    const match = pick(ranked);
    const best = ranked[0]?.name ?? "";
    // Every ranked name is compared with the best one, not with its neighbours. If two sound
    // alike, even a clear winner by score becomes a question.
    const alike = ranked.filter(({ name }) => soundAlike(name, best)).map(({ row }) => row);
    // A tie keeps the rows that `pick` gave; the names that sound alike matter only when it didn't
    // find one.
    const rows = match.kind === "tie" ? match.rows : alike;
    // With fewer than two rows there is nothing to ask, so a clear winner or a none goes through
    // unchanged.
    if (rows.length < 2) return match;
    const { chosen, isAskedAgain } = ties.settle(rows);
    if (chosen) return { kind: "one", row: chosen };
    // Asked a second time about names that sound alike, the winner by score is accepted, or the
    // question would repeat forever. A real tie has no winner and is asked again.
    return match.kind === "one" && isAskedAgain ? match : { kind: "tie", rows };
  };

  /** The client and the matter before the one on the screen. */
  const wasOn = async (): Promise<{ client?: Client; matter?: Matter }> => {
    const [firmClients, firmMatters] = await Promise.all([clients(), matters()]);
    const screen = world.screen();
    // A visit to a matter counts as a visit to its client too, so "the client before" is found
    // even if only a matter was open.
    const visited = world.trails.places().map(({ kind, id }) => {
      const matter = kind === "matter" ? firmMatters.find(({ _id }) => _id === id) : undefined;
      return { matter, clientId: kind === "client" ? id : matter?.clientPartyId };
    });
    // Visits without a client are dropped, and so is the client on the screen now, since that one
    // isn't an earlier one.
    const before = visited.filter(({ clientId }) => clientId && clientId !== screen.clientId);
    return {
      matter: visited.flatMap(({ matter }) => matter ?? []).find(({ _id }) => _id !== screen.matterId),
      client: before.flatMap(({ clientId }) => firmClients.find(({ _id }) => _id === clientId) ?? [])[0],
    };
  };

  // The matters of one client: a single one is taken without asking, and several are a tie unless
  // the user has just chosen among them.
  const mattersOf = async (partyId: string): Promise<Match<Matter>> => {
    const rows = await openableMatters(partyId);
    const [only] = rows;
    if (!only) return { kind: "none" };
    if (rows.length === 1) return { kind: "one", row: only };
    const { chosen } = ties.settle(rows);
    return chosen ? { kind: "one", row: chosen } : { kind: "tie", rows };
  };

  /** Without a name it is the matter on the screen, or the one of the client there. */
  const findMatter = async (heard: string): Promise<Match<Matter>> => {
    const name = meansAnyMatter(heard) ? "" : heard;
    const known = await matters();
    // If the user was on no other matter, the words are not given up but go on to be tried as a
    // name.
    if (name && meansWhereTheyWere(name, "matter")) {
      const { matter } = await wasOn();
      if (matter) return { kind: "one", row: matter };
    }
    if (!name) {
      const { clientId, matterId } = world.screen();
      // A client on the screen is looked at before a matter there, so its several matters can lead
      // to a tie.
      if (clientId) return mattersOf(clientId);
      const open = known.find(({ _id }) => _id === matterId);
      return open ? { kind: "one", row: open } : { kind: "none" };
    }
    const named = choose(rank(name, known, nameOf));
    if (named.kind !== "none") return named;
    const bare = withoutKind(name);
    // The same search runs again with the word for the kind taken off. The comparison ends the
    // recursion once there is nothing more to take off, and if no words remain, the screen
    // decides.
    if (bare !== name) return findMatter(bare);
    // The last try: the words may name the client of the matter. It uses `pick`, so no question
    // about clients is raised, and an unclear client counts as none.
    const client = pick(rank(name, await clients(), nameOf));
    return client.kind === "one" ? mattersOf(client.row._id) : { kind: "none" };
  };

  /** Names of another kind that sound like the heard one: "I have no chat of that name, but a matter". */
  const offerOtherKinds = async (
    heard: string,
    asked: string,
    skip: "client" | "matter" | "item",
  ): Promise<ToolAnswer | undefined> => {
    const offer = (kind: string, ranked: readonly Ranked<{ name: string }>[]) =>
      ranked.slice(0, 2).map(({ row, score }) => ({ kind, name: row.name, score }));
    const items =
      skip === "item" ? [] : rank(heard, (await Promise.all(await scopeItems())).flat(), nameOf).slice(0, 2);
    // One kind is skipped and each other gives at most two names, so up to four are sorted by
    // score and the best three are told.
    const found = [
      ...(skip === "client" ? [] : offer("client", rank(heard, await clients(), nameOf))),
      ...(skip === "matter" ? [] : offer("matter", rank(heard, await matters(), nameOf))),
      ...items.map(({ row, score }) => ({ kind: row.kind === "chat" ? "chat" : "document", name: row.name, score })),
    ].sort((a, b) => b.score - a.score);
    // Undefined lets `refuse` go on to its own messages.
    if (found.length === 0) return undefined;
    return {
      ok: false,
      foundInstead: found.slice(0, 3).map(({ kind, name }) => ({ kind, name })),
      message: `Nothing was opened: there's no ${asked} called "${heard}", but the names in foundInstead are close. Tell them in one short sentence, like "I don't have a ${asked} called that, but I do have a matter called New Review", and ask if that's what they wanted. If they say yes, open it with go_to.`,
    };
  };

  /** The matters that the screen is about. */
  const scope = async (): Promise<string[]> => {
    const { matterId, clientId } = world.screen();
    // An open matter narrows the scope to itself, even with a client on the screen. With neither,
    // the scope is empty and no chats or documents are searched.
    if (matterId) return [matterId];
    return clientId ? (await openableMatters(clientId)).map(({ _id }) => _id) : [];
  };
  const scopeItems = async () => (await scope()).map(records.matterItems);

  /** What to say when the words did not give exactly one. */
  const refuse = async (match: Match<Named>, kind: Kind, heard: string): Promise<ToolAnswer> => {
    // A tie is answered first, because its rows are already the answer and a search among other
    // kinds would only blur the question.
    if (match.kind === "tie") return { ok: false, askWhich: tellApart(match.rows), message: `More ${TIE_HELP}` };
    const name = kind === "matter" && meansAnyMatter(heard) ? "" : heard;
    if (!name) return { ok: false, message: `No ${kind} is open on screen. Ask which one.` };
    // The kind that was just searched is skipped. A chat belongs to the items, so for a chat these
    // are left out, documents included.
    const offered = await offerOtherKinds(name, kind, kind === "chat" ? "item" : kind);
    if (offered) return offered;
    const { clientId } = world.screen();
    // Only a matter sought from a client's page gets this help: up to five names of that client's
    // matters, though none sounded like the words.
    const here = kind === "matter" && clientId ? await openableMatters(clientId) : [];
    if (here.length > 0) {
      return {
        ok: false,
        askWhich: here.slice(0, 5).map(nameOf),
        message: `No matter sounds like "${name}". The names in askWhich are the matters on this page: say them and ask which one.`,
      };
    }
    return { ok: false, message: `No ${kind} sounds like "${name}".` };
  };

  const findClient = async (heard: string): Promise<{ client: Client } | { refusal: ToolAnswer }> => {
    const known = await clients();
    const pointsBack = meansWhereTheyWere(heard, "client");
    const before = pointsBack ? (await wasOn()).client : undefined;
    if (before) return { client: before };
    // Only words that point neither at the screen nor back are taken as a name. "Back" with no
    // earlier client falls through to the screen.
    if (!meansTheOneOnScreen(heard) && !pointsBack) {
      const match = choose(rank(heard, known, nameOf));
      return match.kind === "one" ? { client: match.row } : { refusal: await refuse(match, "client", heard) };
    }
    const { clientId, matterId } = world.screen();
    // On a matter's page without a client id, the client is read from the matter.
    const shown = clientId ?? (await matters()).find(({ _id }) => _id === matterId)?.clientPartyId;
    // When the screen gives no client, spoken words may still mean the one before. Empty words may
    // not, and lead to a question.
    const client = known.find(({ _id }) => _id === shown) ?? (heard ? (await wasOn()).client : undefined);
    return client ? { client } : { refusal: { ok: false, message: "Ask which client." } };
  };

  /** A chat of a matter by its spoken title. Chats often have one title, so they are told apart by their times. */
  const findChat = async (
    heard: string,
    chats: readonly Chat[],
    verb: "use" | "delete" | "rename",
  ): Promise<{ chat: Chat } | { refusal: ToolAnswer }> => {
    // Ranked by the name shown for a chat, so the user can say what is on the screen.
    const match = choose(rank(heard, chats, chatName));
    if (match.kind === "one") return { chat: match.row };
    if (match.kind === "none") return { refusal: await refuse(match, "chat", heard) };
    // The times tell equal titles apart, and the order of the rows is kept because the answer may
    // be just "the second".
    return {
      refusal: {
        ok: false,
        askWhich: match.rows.map((chat) => `${chatName(chat)} (${whenOf(chat.updatedAt)})`),
        message: `More than one chat fits, so nothing was done. Say the names and times in askWhich, in that order, and ask which to ${verb}: the first or the second.`,
      },
    };
  };

  return { records, ties, choose, wasOn, findMatter, findClient, findChat, refuse, offerOtherKinds, scope };
}

/** Clients whose names sound the same get what else is known of them. */
export const tellApart = (rows: readonly (Named & Partial<Pick<Client, "lead" | "since">>)[]): string[] =>
  rows.map((row) => {
    // A name stands alone if no other row sounds like it or no start is known. Two alike become "X
    // (lead Y, client since 2019)", and without a lead just "X (client since 2019)".
    const isAlone = !row.since || rows.every((other) => other === row || !soundAlike(other.name, row.name));
    const lead = row.lead ? `lead ${row.lead.name}, ` : "";
    return isAlone ? row.name : `${row.name} (${lead}client since ${row.since})`;
  });
