/** Looks into the application's window over the browser's debugging port, which both shells have. */
import { WebSocket } from "ws";

const START_LIMIT_MS = 60_000;
const POLL_MS = 25;

export type AppPage = Awaited<ReturnType<typeof openAppPage>>;

export async function openAppPage(debuggingUrl: string) {
  const socket = new WebSocket(await findPage(debuggingUrl), { perMessageDeflate: false });
  // Replies are matched by id, so several evaluations may be under way at once; a message whose id
  // nobody waits for is dropped.
  const pending = new Map<number, (message: Reply) => void>();
  let lastId = 0;
  socket.on("message", (data) => {
    const message = JSON.parse(String(data));
    pending.get(message.id)?.(message);
    pending.delete(message.id);
  });
  await new Promise((done, fail) => socket.once("open", done).once("error", fail));

  const evaluate = async (expression: string): Promise<unknown> => {
    lastId += 1;
    // The executor runs at once, so the entry stands under this id before the request goes out.
    const reply = new Promise<Reply>((done) => pending.set(lastId, done));
    // A promise is awaited in the page, and its value comes back as a copy, not as a handle to an
    // object there.
    const params = { expression, awaitPromise: true, returnByValue: true };
    socket.send(JSON.stringify({ id: lastId, method: "Runtime.evaluate", params }));
    const { result, error } = await reply;
    const exception = result?.exceptionDetails?.exception?.description;
    // `error` means that the browser refused the request, `exception` that the expression itself
    // threw.
    if (error || exception) throw new Error(error?.message ?? exception);
    return result?.result?.value;
  };
  const waitFor = async (condition: string, what: string): Promise<void> => {
    const end = Date.now() + START_LIMIT_MS;
    // A page that is still being replaced has no world to evaluate in, which is as good as no.
    while (!(await evaluate(condition).catch(() => false))) {
      // Looked at only after a failed try, so the condition is evaluated at least once.
      if (Date.now() > end) throw new Error(`Waited in vain for ${what}.`);
      await pause();
    }
  };
  return { evaluate, waitFor, close: () => socket.close() };
}

type Reply = {
  error?: { message: string };
  result?: { result?: { value: unknown }; exceptionDetails?: { exception?: { description?: string } } };
};

async function findPage(debuggingUrl: string): Promise<string> {
  const end = Date.now() + START_LIMIT_MS;
  while (Date.now() < end) {
    const targets = (await (await fetch(`${debuggingUrl}/json/list`)).json()) as {
      type: string;
      url: string;
      webSocketDebuggerUrl: string;
    }[];
    // On localhost `?` or `#` must follow the first slash: port 5173 with `/?a` matches, with a
    // bare `/` it doesn't. An address with `index.html` matches anywhere.
    const page = targets.find(
      ({ type, url }) => type === "page" && /index\.html|^http:\/\/localhost:\d+\/[?#]/.test(url),
    );
    if (page) return page.webSocketDebuggerUrl;
    await pause();
  }
  throw new Error("The application's window did not open.");
}

const pause = () => new Promise((done) => setTimeout(done, POLL_MS));
