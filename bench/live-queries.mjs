/** A change's way from one person to another with 20 live queries, over 100,000 documents and over an almost empty store. */
import { ConvexClient } from "convex/browser";
import { WebSocket } from "ws";
import { api, openEmptyBackend } from "./lib/backend.mjs";
import { compare } from "./lib/compare.mjs";

const DOCUMENTS = Number(process.env.BENCH_DOCUMENTS ?? 100_000);
const MATTERS = 50;
const ROWS_AT_ONCE = 5_000;
const CHANGES = 100;

const full = await openFirm(DOCUMENTS);
const empty = await openFirm(MATTERS);
try {
  await compare(
    `${CHANGES} changes over ${DOCUMENTS} documents (aim: ratio 2)`,
    full.change,
    "an empty store",
    empty.change,
    9,
  );
} finally {
  await full.stop();
  await empty.stop();
}

/** @param {number} documents */
async function openFirm(documents) {
  const { url, insert, stop: stopBackend } = await openEmptyBackend();
  const person = { role: "user", accountStatus: "active" };
  const people = ["anna", "ben"].map((subject) => ({ ...person, subject, email: `${subject}@firm.example` }));
  const [userId, otherId] = await insert("users", people);
  const firm = { name: "Firm", isPersonal: false, slug: "firm", edition: "firm" };
  const [organizationId] = await insert("organizations", [firm]);
  const seat = { organizationId, role: "owner", status: "active" };
  await insert("organizationMembers", [
    { ...seat, userId },
    { ...seat, userId: otherId },
  ]);
  const matter = { organizationId, status: "active", createdByUserId: userId, updatedAt: Date.now() };
  const names = Array.from({ length: MATTERS }, (_, number) => ({ ...matter, name: `Matter ${number}` }));
  const matters = await insert("projects", names);
  const paper = {
    organizationId,
    fileType: "pdf",
    sizeBytes: 1,
    status: "ready",
    source: "upload",
    uploadedBy: userId,
  };
  for (let from = 0; from < documents; from += ROWS_AT_ONCE) {
    const count = Math.min(ROWS_AT_ONCE, documents - from);
    const rows = Array.from({ length: count }, (_, place) => ({
      ...paper,
      updatedAt: Date.now(),
      matterId: matters[(from + place) % MATTERS],
      filename: `${from + place}.pdf`,
      storageKey: `key-${from + place}`,
    }));
    await insert("documents", rows);
  }

  /** @param {string} subject */
  const signIn = (subject) => {
    const socket = /** @type {any} */ (WebSocket);
    const client = new ConvexClient(url, { webSocketConstructor: socket, skipConvexDeploymentUrlCheck: true });
    client.setAuth(async () => subject);
    return client;
  };
  const [writer, reader] = [signIn("anna"), signIn("ben")];
  const matterId = matters[0];
  const page = { cursor: null, numItems: 150 };
  /** @type {((task: { _id: any, title: string }) => void) | undefined} */
  let onTask;
  /** @type {Promise<unknown>[]} */
  const answers = [];
  /** @param {any} query @param {object} args @param {(answer: any) => void} [onAnswer] */
  const watch = (query, args, onAnswer) =>
    answers.push(
      new Promise((done) => {
        reader.onUpdate(query, /** @type {any} */ (args), (answer) => {
          onAnswer?.(answer);
          done(answer);
        });
      }),
    );
  watch(api.tasks.listByMatter, { matterId }, (tasks) => {
    for (const task of tasks) onTask?.(task);
  });
  for (const id of matters.slice(0, 9)) watch(api.documents.listLite, { matterId: id, paginationOpts: page });
  for (const id of matters.slice(0, 10)) watch(api.chats.listChats, { matterId: id });
  await Promise.all(answers);

  let count = 0;
  /** Milliseconds until the other person has seen every change, one after the other. */
  const change = async () => {
    const start = performance.now();
    for (let number = 0; number < CHANGES; number += 1) {
      const wanted = `Task ${++count}`;
      const seen = new Promise((done) => {
        onTask = ({ _id, title }) => title === wanted && done(_id);
      });
      await writer.mutation(api.tasks.create, { matterId, title: wanted });
      const id = await seen;
      // Closed tasks leave the list, so that it stays as short as it began.
      await writer.mutation(api.tasks.setStatus, { id, status: "done" });
    }
    return performance.now() - start;
  };
  const stop = async () => {
    await Promise.all([writer.close(), reader.close()]);
    await stopBackend();
  };
  return { change, stop };
}
