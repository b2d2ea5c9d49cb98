/** The page on which somebody outside the firm sends the files that a lawyer asked for, and how large each may be. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { newKey } from "../../../backend/lib/documents/objectStorage";
import { SAY } from "../../../shared/edition-words";
import type { Edition } from "../../../shared/editions";
import { intakeVerdictFor } from "../../../shared/upload-rules";
import type { Backend } from "../backend";
import { projectFolder } from "../files";
import { bodyOf, type Exchange, HttpError, sendJson } from "../http";
import type { Objects } from "../storage/objects";
import { html, type Markup } from "./html";
import { page } from "./pages";

const MAX_FILE_GB = 2;
const MAX_FILE_BYTES = MAX_FILE_GB * 1024 ** 3;
/** The page sends one after the other. Only what has arrived counts as full: hundreds at once would fill the disk. */
const MAX_AT_ONCE = 10;
/** A telephone that lost its network doesn't say so, and its files would count as arriving for ever. */
const MAX_SILENCE_MS = 120_000;

type FileRequest = {
  recipientName: string;
  note: string | null;
  until: string;
  sender: string;
  senderEmail: string;
  firmName: string;
  edition: Edition;
  folder: string;
  isFull: boolean;
};

export type DropBox = (exchange: Exchange) => Promise<void>;

/** Answers `/drop/SECRET`: the page to a browser, and each file that the page sends. */
export function createDropBox(backend: Pick<Backend, "runInternal">, objects: Objects): DropBox {
  const find = async (secret: string) =>
    (await backend.runInternal("fileRequests:forVisitor", { secret })) as FileRequest | null;

  /** The links over which files are arriving, once for each file. */
  const arriving: string[] = [];

  async function receive(exchange: Exchange, secret: string, request: FileRequest): Promise<void> {
    if (request.isFull) throw new HttpError(409, `${request.firmName} has to look through your files first.`);
    const filename = exchange.url.searchParams.get("name") ?? "";
    const plannedBytes = exchange.url.searchParams.get("size");
    if (plannedBytes !== null) {
      requireWanted(filename, Number(plannedBytes));
      return sendJson(exchange, {});
    }
    requireWanted(filename, Number(exchange.request.headers["content-length"] ?? 1));
    if (arriving.filter((link) => link === secret).length >= MAX_AT_ONCE) {
      throw new HttpError(429, "Too many files at once. Please send them one after the other.");
    }
    arriving.push(secret);
    exchange.request.setTimeout(MAX_SILENCE_MS, () => exchange.request.destroy());
    try {
      await store(exchange, filename, secret, request);
    } finally {
      arriving.splice(arriving.indexOf(secret), 1);
    }
    sendJson(exchange, {});
  }

  async function store(exchange: Exchange, filename: string, secret: string, request: FileRequest): Promise<void> {
    const storageKey = newKey(request.folder, filename);
    const { headers } = exchange.request;
    const { size } = await objects.put(storageKey, limited(exchange), headers["content-type"] ?? "");
    try {
      requireWanted(filename, size);
      // The link may have ended while a large file was on its way.
      if (!(await find(secret))) throw new HttpError(410, `${ENDED} ${ASK_ANEW}`);
      const upload = { secret, filename, fromName: request.recipientName, sizeBytes: size, storageKey };
      await backend.runInternal("fileRequests:receive", upload);
    } catch (error) {
      await objects.remove(storageKey);
      throw error;
    }
  }

  return async (exchange) => {
    const secret = exchange.url.pathname.slice("/drop/".length);
    const request = await find(secret);
    if (exchange.request.method === "POST") {
      if (!request) throw new HttpError(410, `${ENDED} ${ASK_ANEW}`);
      return receive(exchange, secret, request);
    }
    const body = request ? dropPage(request) : endedPage;
    exchange.response.writeHead(request ? 200 : 410, {
      "content-type": "text/html; charset=utf-8",
      "cache-control": "no-store",
      // The address is the key: no other site may learn it, and no other page may frame this one.
      "referrer-policy": "no-referrer",
      "content-security-policy": "default-src 'self'; frame-ancestors 'none'",
    });
    exchange.response.end(page("Send files", body, "outsider").text);
  };
}

const ENDED = "This link has ended.";
const ASK_ANEW = "Ask the person who sent it to you for a new one.";

const LIMITS = `up to 500 MB each, video and audio up to ${MAX_FILE_GB} GB`;

function requireWanted(filename: string, sizeBytes: number): void {
  const refused = intakeVerdictFor(filename, sizeBytes);
  if (refused?.key === "oversize" || sizeBytes > MAX_FILE_BYTES) throw tooLarge();
  if (refused) throw new HttpError(400, refused.message);
}

const tooLarge = () => new HttpError(413, `Too large: files may have ${LIMITS}.`);

async function* limited({ request }: Exchange): AsyncGenerator<Buffer> {
  let size = 0;
  for await (const chunk of bodyOf(request)) {
    size += chunk.length;
    if (size > MAX_FILE_BYTES) throw tooLarge();
    yield chunk;
  }
}

const endedPage = html`
<section class="narrow">
  <h1>${ENDED}</h1>
  <p>${ASK_ANEW} Files that you sent before have arrived.</p>
</section>`;

function dropPage({ recipientName, note, until, sender, senderEmail, firmName, edition }: FileRequest): Markup {
  return html`
<section class="narrow drop">
  <p class="caps">${firmName}</p>
  <h1>Send files to ${sender}</h1>
  <p class="muted">For ${recipientName}, asked by ${senderEmail}. ${SAY[edition]("What you send goes to the firm, which may share it with others on the matter.")}</p>
  ${note && html`<blockquote>${note}</blockquote>`}
  <label class="zone">
    <input type="file" multiple>
    <b>Choose files</b>
    <span>or drop them here, ${LIMITS}</span>
  </label>
  <ul class="card sent" aria-live="polite" hidden></ul>
  <p class="muted"><small>The link works until ${until}.</small></p>
  <noscript><p class="note">Sending files needs JavaScript. Please turn it on for this page.</p></noscript>
  <script src="/drop.js"></script>
</section>`;
}

export function sendDropScript({ response }: Exchange): void {
  response.writeHead(200, { "content-type": "text/javascript; charset=utf-8" });
  response.end(readFileSync(join(projectFolder, "local/services/web/drop-files.js")));
}
