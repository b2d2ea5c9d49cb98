/**
 * Texts that outlive the application however it ends. Whoever promises somebody that a text is safe keeps it "strict"
 * and waits: what the browser's other stores hold reaches the disk up to a minute later.
 */
export type Durability = "relaxed" | "strict";

export type TextStore = {
  /** Resolves once it is written; "strict" also outlives a power cut. Without a text the key goes. */
  keep: (key: string, text: string | undefined, durability?: Durability) => Promise<void>;
  read: (prefix: string) => Promise<Map<string, string>>;
};

const DATABASE = "tolvo-law.kept-texts";
const TEXTS = "texts";

export const textsOnDisk: TextStore = { keep, read };

type Changes = { texts: Map<string, string | undefined>; durability: Durability };

let waiting: Changes | undefined;
let written: Promise<void> = Promise.resolve();

/** Fast typing makes many changes: those that come while others are written go together. */
function keep(key: string, text: string | undefined, durability: Durability = "relaxed"): Promise<void> {
  if (!waiting) {
    const changes: Changes = { texts: new Map(), durability };
    waiting = changes;
    written = written
      .catch(() => {}) // told to whoever asked for it
      .then(() => {
        waiting = undefined;
        return write(changes);
      });
  }
  waiting.texts.set(key, text);
  if (durability === "strict") waiting.durability = durability;
  return written;
}

async function write({ texts, durability }: Changes): Promise<void> {
  const transaction = (await open()).transaction(TEXTS, "readwrite", { durability });
  const store = transaction.objectStore(TEXTS);
  for (const [key, text] of texts) {
    if (text === undefined) store.delete(key);
    else store.put(text, key);
  }
  // Asked for now, it also happens when the window closes the next moment.
  transaction.commit();
  await new Promise<void>((done, fail) => {
    transaction.oncomplete = () => done();
    transaction.onabort = () => fail(transaction.error);
  });
}

async function read(prefix: string): Promise<Map<string, string>> {
  await written.catch(() => {});
  const store = (await open()).transaction(TEXTS).objectStore(TEXTS);
  const range = IDBKeyRange.bound(prefix, `${prefix}\uffff`);
  const [keys, texts] = await Promise.all([answerOf(store.getAllKeys(range)), answerOf(store.getAll(range))]);
  return new Map(keys.map((key, index) => [String(key), String(texts[index])]));
}

let database: Promise<IDBDatabase> | undefined;

function open(): Promise<IDBDatabase> {
  if (database) return database;
  const request = indexedDB.open(DATABASE, 1);
  request.onupgradeneeded = () => request.result.createObjectStore(TEXTS);
  const opened = answerOf(request);
  database = opened;
  const forget = () => {
    if (database === opened) database = undefined;
  };
  opened.then((each) => (each.onclose = forget), forget);
  return opened;
}

const answerOf = <Answer>(request: IDBRequest<Answer>) =>
  new Promise<Answer>((done, fail) => {
    request.onsuccess = () => done(request.result);
    request.onerror = () => fail(request.error);
  });
