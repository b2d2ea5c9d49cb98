/** Says where the user is, and opens what they name. Opening changes nothing, so it is never asked about. */
import { api as backend } from "../../../backend/_generated/api";
import { chatName } from "../../platform/matter/chat-name";
import {
  asksForAChat,
  isJustAKind,
  meansAnyMatter,
  meansClientsMatters,
  meansLastChat,
  meansTheOneOnScreen,
  meansWhereTheyWere,
  saysAKind,
} from "../words/references";
import { TIE_MESSAGE } from "./asked-which-one";
import { closest, nameOf, pick, rank } from "./best-match";
import type { Finder } from "./find-client-or-matter";
import { type Matter, type MatterItem, whenOf } from "./records";
import { clientAddress, matterAddress } from "./screen-address";
import { PAGE_BY_SPOKEN_NAME, SECTION_BY_SPOKEN_NAME } from "./spoken-page-names";
import type { Given, Handlers, ToolAnswer } from "./tool-list";
import { lastWords, type VoiceWorld } from "./world";

/**
 * Turns what the user named into an address and goes there, or describes the page they are on. The
 * goTo function tries one reading of the words after another, and the first that gives an answer
 * ends the search. All openings run through the inner go, which notes when the window refuses to
 * leave its page; go_to then replaces the answer. When several things fit, they are remembered
 * with a way to open each, so that the next call can pick one by the user's reply.
 */
const MOST_LISTED = 10;
const HELD =
  "Nothing was opened yet: the app asks whether to leave text that isn't saved. Ask them to answer that on the screen.";
/**
 * Undefined means that this reading doesn't apply and the caller may try the next. A refusal is an
 * answer too and normally ends the search.
 */
type Answer = Promise<ToolAnswer | undefined>;

export function createNavigationTools(world: VoiceWorld, finder: Finder): Handlers<"whats_on_screen" | "go_to"> {
  const { records, ties, findMatter, findClient, refuse } = finder;
  const { screen } = world;
  // Shared by all the openers below and cleared at the start of each go_to. The openers kept for a
  // tie use the same go, so a refusal is noticed for a later pick as well.
  let isHeld = false;
  const go = (address: string) => {
    isHeld = !world.go(address);
  };

  // This says ok even when the window has stayed where it was. The correction comes at the end, in
  // go_to, so the openers need not check.
  const open = (address: string, opened: string): ToolAnswer => {
    go(address);
    return { ok: true, opened };
  };
  const openClient = ({ _id, name }: { _id: string; name: string }) => open(clientAddress(_id), `client ${name}`);
  const labelOf = ({ kind, name }: MatterItem) => `the ${kind === "chat" ? "chat" : "document"} "${name}"`;
  const addressOf = ({ kind, matterId, _id }: MatterItem) =>
    matterAddress(matterId, kind === "chat" ? { chat: _id } : { doc: _id });
  const openFound = (item: MatterItem) => open(addressOf(item), labelOf(item));
  const rememberItems = (items: readonly MatterItem[]) =>
    ties.remember(items.map((item) => ({ label: labelOf(item), open: () => go(addressOf(item)) })));
  const rememberMatters = (rows: readonly Matter[]) =>
    ties.remember(rows.map(({ _id, name }) => ({ label: name, open: () => go(matterAddress(_id)) })));

  // A failed query counts as a chat that isn't there, so one lost chat doesn't end the whole
  // request.
  const findChatById = (chatId: string) => world.server.query(backend.chats.getChat, { chatId }).catch(() => null);

  /** The latest chat that the user has left, on the named matter when there is one. */
  const openLastChat = async (matterId: string | undefined): Answer => {
    // The chat on the screen is left out, since the user is asking for another one. Visits whose
    // chat can no longer be fetched are skipped: if the first is gone, the second is opened.
    const left = world.trails.chats().filter((visit) => visit.chatId !== screen().chatId);
    for (const visit of left.filter((each) => !matterId || each.matterId === matterId)) {
      const chat = await findChatById(visit.chatId);
      if (!chat) continue;
      return openFound({ kind: "chat", _id: chat._id, name: chatName(chat), matterId: visit.matterId });
    }
    return undefined;
  };

  // Finds a chat or document by its spoken name. It tries the last visited chat, then the items in
  // reach, then a matter of that name, and last the other kinds of things the finder can offer.
  const openItem = async (heard: string, matterNamed: string): Answer => {
    const named = matterNamed ? await findMatter(matterNamed) : undefined;
    if (named && named.kind !== "one") return refuse(named, "matter", matterNamed);
    const wantsLast = meansLastChat(heard);
    const visited = wantsLast && (await openLastChat(named?.row._id));
    if (visited) return visited;

    // A named matter narrows the search to itself; otherwise the finder decides which matters are
    // in reach, which may be none.
    const scope = named ? [named.row._id] : await finder.scope();
    const items = (await Promise.all(scope.map(records.matterItems))).flat();
    // Reached when no visited chat could be opened. The first chat among the items that isn't on
    // screen is taken instead.
    const lastOther = wantsLast && items.find(({ kind, _id }) => kind === "chat" && _id !== screen().chatId);
    if (lastOther) return openFound(lastOther);
    // Items can also be matched by their other names, and those without any pass an empty list.
    const match = pick(rank(heard, items, nameOf, undefined, ({ alsoCalled = [] }) => alsoCalled));
    if (match.kind === "one") return openFound(match.row);
    if (match.kind === "tie") {
      rememberItems(match.rows);
      return { ok: false, askWhich: tellApart(match.rows), message: TIE_MESSAGE };
    }
    // Words that say no more than "the chat" can't be ranked by name. They are enough only when a
    // single matter is in reach.
    if (scope.length === 1 && isJustAKind(heard) && asksForAChat(heard)) return openOnlyChat(items);
    // Words that mention a kind of thing are not tried as the name of a matter; all others are.
    const matter = saysAKind(heard) ? undefined : await openMatterNamed(heard);
    if (matter) return matter;
    const offered = await finder.offerOtherKinds(heard, asksForAChat(heard) ? "chat" : "file", "item");
    // With no matter in reach and nothing to offer, undefined goes back, and goTo asks which
    // matter is meant.
    if (offered || scope.length === 0) return offered;
    const message = `Nothing was opened: nothing here is called "${heard}".`;
    return { ok: false, message, closest: closest(heard, items, nameOf) };
  };

  const openOnlyChat = (items: readonly MatterItem[]): ToolAnswer => {
    const chats = items.filter(({ kind }) => kind === "chat");
    const [only] = chats;
    if (!only) return { ok: false, message: "Nothing was opened: this matter has no chats yet." };
    if (chats.length === 1) return openFound(only);
    // The same five chats are remembered and read out, so a reply can't point to one that was
    // never offered.
    const offered = chats.slice(0, 5);
    rememberItems(offered);
    return {
      ok: false,
      askWhich: tellApart(offered),
      message: "Nothing was opened: more than one chat. Ask which one.",
    };
  };

  const openMatterNamed = async (heard: string): Answer => {
    const match = pick(rank(heard, await records.matters(), nameOf));
    if (match.kind === "one") return open(matterAddress(match.row._id), match.row.name);
    // No match is left to the caller, while a tie is remembered and put to the user at once.
    if (match.kind === "none") return undefined;
    rememberMatters(match.rows);
    return { ok: false, askWhich: match.rows.map(nameOf), message: TIE_MESSAGE };
  };

  const openClientNamed = async (heard: string): Promise<ToolAnswer> => {
    const clients = await records.clients();
    const match = pick(rank(heard, clients, nameOf));
    if (match.kind === "one") return openClient(match.row);
    if (match.kind === "tie") {
      const places = match.rows.map(({ _id, name }) => ({
        label: `client ${name}`,
        open: () => go(clientAddress(_id)),
      }));
      ties.remember(places);
    }
    // This serves both a tie and no match. The refusal is widened with the closest names, so the
    // user has something to choose from.
    return { ...(await refuse(match, "client", heard)), closest: closest(heard, clients, nameOf) };
  };

  const openMatter = async (heard: string, section: string): Promise<ToolAnswer> => {
    const match = await findMatter(heard);
    if (match.kind === "one") {
      // A section that isn't known gives no id: the matter then opens without one, and the answer
      // doesn't claim the section.
      const id = SECTION_BY_SPOKEN_NAME.get(section);
      return open(matterAddress(match.row._id, { section: id }), match.row.name + (id ? ` (${section})` : ""));
    }
    // A name that fits no matter may be that of a chat or document. An empty name, or words for
    // just any matter, are not tried this way.
    const item = match.kind === "none" && heard && !meansAnyMatter(heard) ? await openItem(heard, "") : undefined;
    // Only an opened item or a question about several counts here. If the item search merely
    // failed, the refusal about the matter is given instead, because a matter was asked for.
    if (item?.ok || item?.askWhich) return item;
    if (match.kind === "tie") rememberMatters(match.rows);
    return refuse(match, "matter", heard);
  };

  /** On the page of a client without matters there is none to open. */
  const missMatter = async (clientId: string): Answer => {
    // A client with matters needs no special answer, so undefined lets goTo carry on.
    if ((await records.clientMatters(clientId)).length > 0) return undefined;
    const client = (await records.clients()).find(({ _id }) => _id === clientId);
    const message = `${client?.name ?? "This client"} has no matters yet, so nothing was opened. Say so, and ask whether to open a new matter for them (create_matter).`;
    return { ok: false, message };
  };

  const backToClientsMatters = async (): Answer => {
    const found = await findClient("that client");
    // When no such client can be settled, goTo carries on and "matters" is read as the page of
    // that name.
    if (!("client" in found)) return undefined;
    const { _id, name } = found.client;
    return open(clientAddress(_id), `client ${name}, which lists its matters`);
  };

  const goTo = async ({ which, client, matter, item, ...given }: Given<"go_to">): Promise<ToolAnswer> => {
    const [place, section] = [given.place.toLowerCase(), given.section.toLowerCase()];
    // A reply to an earlier question comes first, before its words can be read as a new request.
    const chosen = ties.open(which);
    if (chosen) return chosen;
    // The place "matters" can mean the page with all of them or those of one client. The user's
    // own last words decide, as the tool's arguments don't carry the difference.
    const back = place === "matters" && meansClientsMatters(lastWords(world)) && (await backToClientsMatters());
    if (back) return back;
    // Words that point at a client instead of naming one have nothing to rank, so the finder
    // resolves them. Real names go to openClientNamed further down.
    if (client && !matter && (meansTheOneOnScreen(client) || meansWhereTheyWere(client, "client"))) {
      const found = await findClient(client);
      return "client" in found ? openClient(found.client) : found.refusal;
    }
    // A chat may also be asked for in the matter field. Those words are then searched as an item,
    // with no matter named.
    if (item || asksForAChat(matter)) {
      const opened = item ? await openItem(item, matter) : await openItem(matter, "");
      return opened ?? { ok: false, message: "Ask which matter it's on." };
    }
    if (client && !matter) return openClientNamed(client);
    const { clientId } = screen();
    // On a client's page with no place given, the request is taken to be about that client, even
    // if no matter was named.
    const isAboutPage = clientId !== undefined && !place;
    // This has to come before openMatter, which would only refuse; here the user learns that the
    // client has no matters yet and can open one.
    const missing = isAboutPage && !section && (!matter || meansAnyMatter(matter)) && (await missMatter(clientId));
    if (missing) return missing;
    // A known section is enough without a matter: openMatter then gets an empty name and leaves it
    // to the finder to settle which matter is meant.
    if (matter || SECTION_BY_SPOKEN_NAME.has(section) || isAboutPage) return openMatter(matter, section);
    const address = PAGE_BY_SPOKEN_NAME.get(place);
    if (address) return open(address, place);
    const names = [...PAGE_BY_SPOKEN_NAME.keys()].join(", ");
    return { ok: false, message: `That isn't a place the app has. Screens: ${names}` };
  };

  const describeMatter = async (matterId: string): Promise<ToolAnswer> => {
    const { section = "overview", chatId } = screen();
    // The three reads don't depend on each other and run together. Without an open chat, null
    // takes the place of the query.
    const [known, items, chat] = await Promise.all([
      records.matters(),
      records.matterItems(matterId),
      chatId ? findChatById(chatId) : null,
    ]);
    const namesOf = (kind: MatterItem["kind"]) =>
      items
        .filter((item) => item.kind === kind)
        .slice(0, MOST_LISTED)
        .map(nameOf);
    // Missing records don't fail the description: an unknown matter is "a matter", and a chat that
    // has no title or can't be fetched is "an open chat".
    return {
      matter: known.find(({ _id }) => _id === matterId)?.name ?? "a matter",
      section,
      chats: namesOf("chat"),
      files: namesOf("file"),
      ...(chatId && { chat: chat?.title || "an open chat" }),
    };
  };

  const describeClient = async (clientId: string): Promise<ToolAnswer> => {
    const [clients, matters] = await Promise.all([records.clients(), records.clientMatters(clientId)]);
    const client = clients.find(({ _id }) => _id === clientId);
    // The client's status and email are undefined when it isn't among the known clients. The
    // matters lose their ids, which are of no use in speech.
    return {
      client: client?.name ?? "a client",
      status: client?.status,
      email: client?.email,
      matters: matters.map(({ id, ...shown }) => shown),
    };
  };

  return {
    async go_to(given) {
      // Without this reset, a refusal from an earlier call would turn the next successful opening
      // into a failure.
      isHeld = false;
      const answer = await goTo(given);
      return isHeld ? { ok: false, message: HELD } : answer;
    },
    async whats_on_screen() {
      const { path, matterId, clientId } = screen();
      // A matter on the screen is described in preference to its client; a page with neither gives
      // only its path.
      const [shown, { client, matter }] = await Promise.all([
        matterId ? describeMatter(matterId) : clientId ? describeClient(clientId) : undefined,
        finder.wasOn(),
      ]);
      // The recent places are left out altogether when there are none, and either of the two may
      // be missing.
      const recent = (client || matter) && { client: client?.name, matter: matter?.name };
      return { page: path, ...shown, ...(recent && { recent }) };
    },
  };
}

/** Names that are the same get their times. */
const tellApart = (rows: readonly MatterItem[]): string[] =>
  rows.map(({ name, at }) =>
    at && rows.filter((row) => row.name === name).length > 1 ? `${name} (${whenOf(at)})` : name,
  );
