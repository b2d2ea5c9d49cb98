/** The gateway's sockets for talking and dictating. A ticket, got with a sign-in, opens one of them once. */
import { randomBytes } from "node:crypto";
import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import { setTimeout as sleep } from "node:timers/promises";
import { type RawData, type WebSocket, WebSocketServer } from "ws";
import { HttpError } from "../../http";
import { createConversation, type Line } from "./conversation";
import { createDictation } from "./dictation";
import { type Partner, PartnerTrouble } from "./partner";
import type { createVoiceScript } from "./scripted-partner";

const SESSION = "/v1/voice/session";
/**
 * The path has to end or go on with a query: `/v1/voice/session?transcript=1` fits,
 * `/v1/voice/sessions` doesn't.
 */
const SOCKETS = /^\/v1\/voice\/(?:session|dictate)(?:\?|$)/;
const TICKET_MS = 60_000;
/**
 * WebSocket leaves the codes from 4000 to 4999 to applications.
 */
const CLOSE = { badTicket: 4001, notHere: 4003, trouble: 4029 };
/**
 * A WebSocket control frame carries at most 125 bytes, and the close code takes two of them.
 */
const MAX_REASON_BYTES = 123;

export type VoiceOptions<Account> = {
  script: ReturnType<typeof createVoiceScript>;
  /** Somebody to talk with, or why there is nobody. */
  findPartner: (purpose: "talk" | "dictate", account: Account) => Partner | string;
};

/**
 * `ticketFor` stores an account under a random ticket, `upgrade` completes the handshake, and
 * `open` redeems the ticket and picks the partner. From there `talk` or `dictate` handles the
 * messages. The tickets live in this closure's memory, so both calls have to reach the same
 * instance.
 */
export function createVoice<Account>({ script, findPartner }: VoiceOptions<Account>) {
  // The client offers the ticket as its second protocol. Answering with `bearer` settles the
  // handshake without repeating the ticket.
  const sockets = new WebSocketServer({ noServer: true, handleProtocols: () => "bearer" });
  const tickets = new Map<string, { account: Account; until: number }>();

  const redeem = (ticket: string | undefined) => {
    const found = ticket ? tickets.get(ticket) : undefined;
    // Deleted before its age is checked, so even a ticket that came too late is used up, and a
    // second attempt finds nothing.
    tickets.delete(ticket ?? "");
    return found && found.until > Date.now() ? found : undefined;
  };

  const open = (socket: WebSocket, { url = "", headers }: IncomingMessage) => {
    // Node throws an `error` event that nobody listens to, which could end the whole process.
    socket.on("error", (error) => console.error("[gateway] a voice connection failed:", error));
    // The request has only a path and a query; the host is there because `URL` needs one.
    const { pathname, searchParams } = new URL(url, "http://localhost");
    // `bearer, voice-abc` splits into two, and the second part is the ticket. Without the header
    // it is undefined and redeems nothing.
    const [, ticket] = headers["sec-websocket-protocol"]?.split(/,\s*/) ?? [];
    const pass = redeem(ticket);
    if (!pass) return socket.close(CLOSE.badTicket, "Your sign-in for voice has run out. Try again.");
    const trouble = script.takeConnect();
    // Taken only after the ticket has been accepted, so a refused ticket doesn't use up a scripted
    // connection.
    if (trouble?.close) return socket.close(trouble.close, trouble.reason);
    if (trouble?.cutAfter !== undefined) setTimeout(() => socket.terminate(), trouble.cutAfter);
    const isTalk = pathname === SESSION;
    // A test's script goes before the real services. A string in place of a partner is the reason
    // to show.
    const partner = script.partner() ?? findPartner(isTalk ? "talk" : "dictate", pass.account);
    if (typeof partner === "string") return socket.close(CLOSE.notHere, partner);
    if (isTalk) talk(socket, partner, searchParams.get("transcript") === "1");
    else dictate(socket, partner);
  };

  const talk = (socket: WebSocket, partner: Partner, wantsLiveWords: boolean) => {
    const line = lineOf(socket);
    const conversation = createConversation({ line, partner, wantsLiveWords, note: script.note });
    onMessage(socket, (data) => conversation.receive(String(data)));
    socket.on("close", conversation.end);
  };

  const dictate = (socket: WebSocket, partner: Partner) => {
    const answer = (words: object) => socket.readyState === socket.OPEN && socket.send(JSON.stringify(words));
    const dictation = createDictation({ partner, answer, note: script.note });
    onMessage(socket, async (data, isBinary) => {
      if (isBinary) return dictation.take(bytesOf(data));
      if (String(data) !== "end") return;
      // Waits for the last words to be sent; closing first would lose them, since `answer` drops
      // what comes after.
      await dictation.end();
      socket.close(1000);
    });
  };

  return {
    ticketFor(account: Account): { ticket: string; path: string } {
      const status = script.takeTicket();
      if (status) throw new HttpError(status, "Voice is not available now.", "voice_unavailable");
      // Tickets that nobody redeems would otherwise pile up; each new one clears out the expired.
      for (const [ticket, { until }] of tickets) if (until < Date.now()) tickets.delete(ticket);
      const ticket = `voice-${randomBytes(24).toString("base64url")}`;
      tickets.set(ticket, { account, until: Date.now() + TICKET_MS });
      return { ticket, path: SESSION };
    },
    async upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
      if (!SOCKETS.test(request.url ?? "")) return void socket.destroy();
      await sleep(script.connectWait());
      // The client may have left during the wait, and then there is nothing to upgrade.
      if (socket.destroyed) return;
      sockets.handleUpgrade(request, socket, head, (opened) => {
        // The ticket is judged after the handshake, so that a refusal can travel as a close code
        // and reason.
        try {
          open(opened, request);
        } catch (error) {
          closeFor(opened, error);
        }
      });
    },
  };
}

/**
 * Replies can outlast their socket, so whatever is sent once it is no longer open is dropped.
 */
function lineOf(socket: WebSocket): Line {
  return {
    send: (name, body) => socket.readyState === socket.OPEN && socket.send(JSON.stringify({ event: { [name]: body } })),
    close: (code, reason) => socket.close(code, reason),
    cut: () => socket.terminate(),
    fail: (error) => closeFor(socket, error),
  };
}

function onMessage(socket: WebSocket, take: (data: RawData, isBinary: boolean) => unknown): void {
  socket.on("message", async (data, isBinary) => {
    try {
      // Awaiting catches both a throw and a rejected promise; a rejection from this listener would
      // otherwise go unhandled.
      await take(data, isBinary);
    } catch (error) {
      closeFor(socket, error);
    }
  });
}

/** The window shows the reason of a close with this code as it stands. */
function closeFor(socket: WebSocket, error: unknown): void {
  // Trouble carries words meant for the person. Anything else is logged in full, and the window
  // gets a general sentence.
  if (!(error instanceof PartnerTrouble)) console.error("[gateway] a spoken conversation failed:", error);
  const reason = error instanceof PartnerTrouble ? error.message : "Something went wrong with voice. Try again.";
  socket.close(CLOSE.trouble, Buffer.from(reason).subarray(0, MAX_REASON_BYTES).toString());
}

/**
 * `ws` types a message as one buffer, a list of fragments or an `ArrayBuffer`; the ears take a
 * single `Buffer`.
 */
const bytesOf = (data: RawData): Buffer =>
  Array.isArray(data) ? Buffer.concat(data) : Buffer.isBuffer(data) ? data : Buffer.from(data);
