// @vitest-environment edge-runtime
import type { Node } from "@tiptap/pm/model";
import { ReplaceStep, type Step, Transform } from "@tiptap/pm/transform";
import { strToU8, zipSync } from "fflate";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { decided } from "../shared/editor/open-proposals";
import type { PaperSpec } from "../shared/editor/paper";
import { paperSchema } from "../shared/editor/schema";
import { wordToPaper } from "../shared/editor/word-to-paper";
import type { StorageKeys } from "../shared/presign";
import { api } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { codeOf, openFirm, type Person } from "./firm.fixture";

const storageKeys: StorageKeys = { accessKeyId: "LOCALLOCALLOCALLOCAL", secretAccessKey: "secret", region: "local" };
const origin = "http://localhost:9000";
const PATH = "Generated Documents/Motion.docx";

/** What the paper would break of its court's rules. */
let failures: { message: string }[];
/**
 * Runs while a paper is being built, after its spec was noted in `built` and before the answer
 * goes out. Tests use it to type, to restore a version or to hold a save up in the middle.
 */
let whileBuilding: (() => Promise<unknown>) | undefined;
/** The papers that were to be built. */
let built: PaperSpec[];
/** What lies in the storage. */
let wordFile: Uint8Array<ArrayBuffer> | undefined;
/** What is read of any file. */
let text: string;
/** Answers for a Word file that is read with what is known of the version before it. */
let readWithEarlier: ((earlier: object) => object) | undefined;

// Gives each test a clock that moves only when it is told to, and stands in for the services by a
// fake fetch. What the tests put into the variables above decides how that fetch answers.
beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2027, 2, 8, 9) });
  // These variables belong to the whole module, so a file or a failure that one test has set would
  // otherwise answer in the next one too.
  [failures, built, whileBuilding, wordFile, text] = [[], [], undefined, undefined, "Words"];
  readWithEarlier = undefined;
  // The services share one origin, so the fetch below tells the calls apart by the end of their
  // path.
  const services = { backend: origin, gateway: origin, web: origin, storage: origin, storageKeys, gatewayKey: "key" };
  vi.stubGlobal("tolvoServices", services);
  vi.stubGlobal("fetch", async (address: string, { body }: { body?: string } = {}) => {
    if (address.endsWith("/local/word-layout")) return Response.json(null);
    // `readWithEarlier` comes before `wordFile`. With a `wordFile` the real wordToPaper reads it,
    // so the tests depend on what that makes of the XML; with neither, the file is refused without
    // a reason.
    if (address.endsWith("/local/word-paper")) {
      if (readWithEarlier) return Response.json({ ok: true, paper: readWithEarlier(JSON.parse(body ?? "")) });
      return Response.json(wordFile ? wordToPaper(wordFile.buffer) : { ok: false, reasons: [] });
    }
    if (address.endsWith("/local/build-paper")) {
      // The body is JSON and its spec is a JSON text inside that, hence the two parses. It is
      // noted before any waiting, so `built` is in the order in which the builds began, not in
      // which they ended.
      built.push(JSON.parse(JSON.parse(body ?? "").spec));
      await whileBuilding?.();
      return Response.json({ sizeBytes: 900, failures, checkedAgainst: "Rule 2.520" });
    }
    // Any other call gets the same facts, whatever was stored: size and hash don't differ between
    // two files. Only the extraction looks at `text`, and gives it back as the one page of the
    // file.
    return Response.json(
      address.endsWith("/local/extract")
        ? { pages: [text], pageCount: 1 }
        : { sizeBytes: 5, contentHash: "a", fileType: "docx", status: "unneeded" },
    );
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * The lines go into the XML unescaped. That lets a test put markup into one, as the footnote
 * further down does, but a line with a stray < or & would spoil the file.
 */
function wordFileOf(...lines: string[]): Uint8Array<ArrayBuffer> {
  const body = lines.map((line) => `<w:p><w:r><w:t>${line}</w:t></w:r></w:p>`).join("");
  const xml = `<w:document xmlns:w="w"><w:body>${body}</w:body></w:document>`;
  return zipSync({ "word/document.xml": strToU8(xml) }).slice();
}

/**
 * One section, with a paragraph for each argument. The heading becomes a block of its own, which
 * is why texts made from it start with MOTION, while those from wordFileOf have no heading.
 */
const specOf = (...content: string[]) => JSON.stringify({ sections: [{ heading: "MOTION", content }] });

/**
 * Opens a firm, stores a first version of a paper, opens that for editing as the lead, and hands
 * out helpers bound to this one paper. `read` and `submit` work through syncId, so they need the
 * paper to be open already.
 */
async function openDraft(...content: string[]) {
  const firm = await openFirm();
  const { as, matterId } = firm;
  // A call with the same path adds a version to the same paper. `more` takes the place of the
  // default as a whole: generate({}) makes a version without a structure, which can't go straight
  // into the draft. It is spread last, so it can also change the name and the path.
  async function generate(more: object = { draftStructure: { spec: specOf(...content) } }) {
    const size = { filename: "Motion.docx", sizeBytes: 500 };
    const { storageKey, fileType } = await as("lead").action(api.storage.requestUploadUrl, {
      matterId,
      ...size,
      contentType: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
      kind: "generated",
    });
    const file = { matterId, ...size, fileType, storageKey, sourcePath: PATH, ...more };
    await as("lead").mutation(api.documents.createGenerated, file);
  }
  await generate();
  const [row] = await as("lead").query(api.documents.listGenerated, { matterId });
  const documentId = row?._id as Id<"documents">;
  // Undefined for a draft that isn't live, so a test about papers that can't be edited, or not
  // yet, has to ask forDocument itself.
  const state = async (person: Person = "lead") => {
    const draft = await as(person).query(api.liveDrafts.forDocument, { documentId });
    return draft?.state === "live" ? draft : undefined;
  };
  const open = (person: Person) => as(person).action(api.liveDraftsNode.openForEditing, { documentId });
  expect(await codeOf(open("guest"))).toBe("FORBIDDEN");
  expect(await open("lead")).toEqual({ ok: true });
  const syncId = (await state())?.syncId ?? "";
  // A snapshot can be older than the newest steps. Those after its version are therefore played on
  // it in their order, which gives the text as it stands now.
  const read = async () => {
    const { version, content: json } = (await as("lead").query(api.liveDrafts.getSnapshot, { syncId })) ?? {};
    const { steps } = await as("lead").query(api.liveDrafts.getSteps, { syncId, after: version ?? 0 });
    const change = new Transform(paperSchema.nodeFromJSON(JSON.parse(json ?? "")));
    // At the top of the file Step is imported as a type alone, and fromJSON needs the class
    // itself.
    const { Step } = await import("@tiptap/pm/transform");
    for (const step of steps) change.step(Step.fromJSON(paperSchema, JSON.parse(step)));
    return change.doc;
  };
  const textOf = async () => (await read()).children.map((block) => block.textContent);
  // `version` is the one that the steps were made on. Left out, it is the latest, so the steps
  // fit; an old number plays somebody who is behind. The person's name serves as clientId, which
  // is why answers and discardEdits speak of "lead".
  const submit = async (person: Person, steps: Step[], version?: number) =>
    as(person).mutation(api.liveDrafts.submitSteps, {
      syncId,
      version: version ?? (await as(person).query(api.liveDrafts.latestVersion, { syncId })) ?? -1,
      clientId: person,
      steps: steps.map((step) => JSON.stringify(step.toJSON())),
    });
  /** Types at the end of the paper's last paragraph. */
  const type = async (text: string, person: Person = "lead") => {
    const doc = await read();
    // The size of the content counts the closing of the last paragraph too, so one less is the
    // place right after its last character. With an empty last paragraph that is the place inside
    // it.
    return submit(person, new Transform(doc).insert(doc.content.size - 1, paperSchema.text(text)).steps);
  };
  // The lead saves, whoever has typed. Tests in which somebody else saves call the action
  // themselves.
  const save = () => as("lead").action(api.liveDraftsNode.saveVersion, { documentId });
  const versions = () => as("lead").query(api.documents.listVersions, { documentId });
  return { ...firm, documentId, syncId, state, generate, read, textOf, submit, type, save, versions };
}

test("two people write one after the other, and who is behind gets what is missing", async () => {
  const { as, syncId, state, submit, type, textOf } = await openDraft("Text.");
  expect(await state()).toMatchObject({ unsavedEdits: false, canEdit: true });
  expect(await type(" One.")).toEqual({ ok: true, version: 1 });
  // Made on version 0, while the lead's words have brought the draft to 1. It is refused, and the
  // answer names the lead as the one whose step is missing.
  const late = await submit(
    "paralegal",
    [new ReplaceStep(0, 0, paperSchema.topNodeType.createAndFill()?.slice(0) as never)],
    0,
  );
  expect(late).toMatchObject({ ok: false, clientIds: ["lead"] });
  // `type` reads the draft anew and asks for the latest version, so the same person gets through
  // once they have caught up. Each call is one step, hence version 2.
  expect(await type(" Two.", "paralegal")).toEqual({ ok: true, version: 2 });
  expect(await textOf()).toEqual(["MOTION", "Text. One. Two."]);
  expect(await state()).toMatchObject({ unsavedEdits: true, savedSyncVersion: 0 });

  // The version is the right one, so it can't be refused for being late. What doesn't fit is the
  // place: the paper is far shorter than 900.
  const broken = { syncId, version: 2, clientId: "x", steps: ['{"stepType":"replace","from":900,"to":901}'] };
  expect(await codeOf(as("lead").mutation(api.liveDrafts.submitSteps, broken))).toBe("INVALID");
  // Without steps there is nothing that could be invalid, so it is the person who is refused here.
  // Somebody from outside gets null when reading, and no error.
  expect(await codeOf(as("guest").mutation(api.liveDrafts.submitSteps, { ...broken, steps: [] }))).toBe("FORBIDDEN");
  expect(await as("stranger").query(api.liveDrafts.getSnapshot, { syncId })).toBeNull();
});

test("a save makes a version of what stands there then, unless it breaks the court's rules", async () => {
  const { as, documentId, matterId, state, read, submit, type, textOf, save, versions } = await openDraft("Text.");
  await type(" More.");
  expect(await as("lead").query(api.liveDrafts.unsavedTextAt, { matterId, path: PATH })).toEqual({
    text: "MOTION\nText. More.",
  });
  failures = [{ message: "Too long." }];
  // A save that breaks a rule hands the failures back and makes no version: the count further down
  // is 2, one from the start and one from the save that follows.
  expect(await save()).toEqual({ failures, checkedAgainst: "Rule 2.520", superseded: false });
  failures = [];
  // A colleague who types on neither holds the save up nor has half a sentence saved.
  whileBuilding = () => type(" Late.", "paralegal");
  expect(await save()).toEqual({ superseded: false });
  whileBuilding = undefined;
  // Both builds had the same words. The text of the second was fixed before the colleague typed "
  // Late.", although that came in while it was being built.
  expect(built.map(({ sections }) => sections[0]?.content)).toEqual([["Text. More."], ["Text. More."]]);
  expect(await versions()).toHaveLength(2);
  // " More." was step 1 and is saved, " Late." is step 2 and isn't. The saved number is that of
  // the text which was built, not the latest one when the build ended.
  expect(await state()).toMatchObject({ unsavedEdits: true, savedSyncVersion: 1 });
  // Taking the six characters of " Late." out is a third step, but it brings back the saved text.
  // So the words are compared, and not only the numbers of the steps.
  const removal = (await read()).content.size - 1;
  await submit("lead", new Transform(await read()).delete(removal - " Late.".length, removal).steps);
  expect(await state()).toMatchObject({ unsavedEdits: false });
  await type(" Dropped.");
  await type(" A colleague's.", "paralegal");
  // With `clientIds` edits are dropped only if nobody else's are among them. The colleague has
  // typed since the save, so this answers false and changes nothing; without the names everybody's
  // edits go.
  const own = { documentId, clientIds: ["lead"] };
  expect(await as("lead").mutation(api.liveDrafts.discardEdits, own)).toBe(false);
  expect((await textOf()).at(-1)).toContain("A colleague's.");
  expect(await as("lead").mutation(api.liveDrafts.discardEdits, { documentId })).toBe(true);
  expect(await textOf()).toEqual(["MOTION", "Text. More."]);
  expect(await state()).toMatchObject({ unsavedEdits: false });
});

// The order in which the two builds end. Both saves have begun by then, the lead's with one
// addition and the paralegal's with both.
test.each([
  [0, 1],
  [1, 0],
])("two people who save at once both find their words saved", async (...order) => {
  const { as, documentId, state, type, versions } = await openDraft("Text.");
  const doors: (() => void)[] = [];
  // Each build waits for a promise of its own, and `doors` keeps what ends it. The first door
  // belongs to the lead's save, the second to the paralegal's.
  whileBuilding = () => new Promise<void>((open) => doors.push(open));
  const saves: Promise<object>[] = [];
  for (const person of ["lead", "paralegal"] as const) {
    await type(` ${person}.`, person);
    saves.push(as(person).action(api.liveDraftsNode.saveVersion, { documentId }));
    // Waits until the build has really begun. Otherwise the words typed next could still get into
    // the save before, and the two would no longer differ.
    await vi.waitFor(() => expect(doors).toHaveLength(saves.length));
  }
  // The two builds hold their promises already and go on waiting. Only one that started later
  // would no longer be held up.
  whileBuilding = undefined;
  for (const place of order) {
    doors[place]?.();
    expect(await saves[place]).toEqual({ superseded: false });
  }
  expect(await state()).toMatchObject({ unsavedEdits: false });
  expect(built.at(-1)?.sections[0]?.content).toEqual(["Text. lead. paralegal."]);
  // If the lead's build ends first, both become versions, 3 with the first one. If the paralegal's
  // ends first, it holds the lead's words as well, and the older text that comes in after it adds
  // no version, which leaves 2.
  expect((await versions()).length).toBe(order[0] === 0 ? 3 : 2);
});

test("a paper stays while a colleague writes in it, and its versions name whoever wrote", async () => {
  const { as, documentId, type, save, versions } = await openDraft("Text.");
  // codeOf gives the code of the error, or "done" when the call went through.
  const remove = (person: Person) => codeOf(as(person).mutation(api.documents.remove, { documentId }));
  await as("paralegal").mutation(api.liveDrafts.keepOpen, { documentId });
  await type(" Mine.", "paralegal");
  // The paralegal has the draft open with words that aren't saved, so the lead can't remove the
  // paper. After the saves below the same call goes through.
  expect(await remove("lead")).toBe("PRECONDITION_FAILED");
  await save();
  // The lead pressed save, but the version carries the name of the one who typed. After both have
  // typed, it names both.
  expect((await versions())[0]?.actor).toBe("paralegal");
  await type(" Hers.");
  await type(" His.", "paralegal");
  await save();
  expect((await versions())[0]?.actor).toBe("lead and paralegal");
  expect(await remove("lead")).toBe("done");
});

test("a draft whose edits were all undone has nothing to save, and a version is restored in it at once", async () => {
  const { as, documentId, state, type, submit, read, save, textOf, versions } = await openDraft("Text.");
  // Two queries tell whether something is unsaved, and they have to agree. Each check compares
  // them before it gives the answer.
  const isUnsaved = async () => {
    const missing = await as("lead").query(api.liveDrafts.missingInFile, { documentId });
    expect(missing?.hasUnsavedEdits).toBe((await state())?.unsavedEdits);
    return missing?.hasUnsavedEdits;
  };
  // Deletes the last characters of the paper, in front of the closing of its last paragraph. Whose
  // they are doesn't matter: the person is only the one who submits the step.
  const undo = async (count: number, person: Person = "lead") => {
    const { size } = (await read()).content;
    await submit(person, new Transform(await read()).delete(size - 1 - count, size - 1).steps);
  };
  await type(" More.");
  await save();
  await type("X");
  await type("Y", "paralegal");
  expect(await isUnsaved()).toBe(true);
  // The first deletion takes the Y and leaves the X, so there is still something to save. The
  // second brings back the text of the last version.
  await undo(1, "paralegal");
  expect(await isUnsaved()).toBe(true);
  await undo(1);
  expect(await isUnsaved()).toBe(false);
  // Another text of the same length is one to save.
  await undo(1);
  await type("!");
  // "Text. More." has become "Text. More!", with as many characters as before. A comparison of
  // lengths would call that saved.
  expect(await isUnsaved()).toBe(true);
  expect(await as("lead").mutation(api.liveDrafts.discardEdits, { documentId })).toBe(true);
  expect(await textOf()).toEqual(["MOTION", "Text. More."]);
  // Versions come newest first, so the last in the list is the one that the paper began with.
  const first = (await versions()).at(-1);
  await as("lead").mutation(api.documents.restoreVersion, { versionId: first?._id as Id<"documentVersions"> });
  // Nothing was unsaved, so the restored version went straight into the draft and none is left
  // waiting.
  expect((await state())?.externalVersion).toBeUndefined();
  expect(await textOf()).toEqual(["MOTION", "Text."]);
});

test("an earlier text that was kept over a newer version gives way to that once its edits are dropped", async () => {
  const { as, documentId, state, read, submit, type, save, textOf, versions } = await openDraft("Text.");
  await type(" More.");
  await save();
  await type("X");
  const first = (await versions()).at(-1);
  // Restoring makes a third version with the text of the first. The X isn't saved, so the draft
  // keeps its own text and the version waits beside it.
  await as("lead").mutation(api.documents.restoreVersion, { versionId: first?._id as Id<"documentVersions"> });
  // The text on screen isn't that of the newest file, although nothing of what was typed is left.
  const { size } = (await read()).content;
  // The step takes out the X alone. What is left is the text of the second version, while the
  // newest file holds that of the first.
  await submit("lead", new Transform(await read()).delete(size - 2, size - 1).steps);
  expect(await textOf()).toEqual(["MOTION", "Text. More."]);
  expect(await state()).toMatchObject({ unsavedEdits: true, externalVersion: { reason: "unsaved-edits" } });
  await as("lead").mutation(api.liveDrafts.dismissExternalVersion, { documentId });
  // Dismissing kept the draft's text over the newer version. Dropping the edits then leads to the
  // newest version, "Text.", and not back to "Text. More." from the save before it.
  expect(await as("lead").mutation(api.liveDrafts.discardEdits, { documentId, clientIds: ["lead"] })).toBe(true);
  expect(await textOf()).toEqual(["MOTION", "Text."]);
  expect(await state()).toMatchObject({ unsavedEdits: false });
});

test("nobody drops a colleague's words to load an earlier version, and both texts are kept all the same", async () => {
  const { as, documentId, state, type, save, textOf, versions } = await openDraft("Text.");
  const restoreFirst = async () => {
    const first = (await versions()).at(-1);
    await as("paralegal").mutation(api.documents.restoreVersion, { versionId: first?._id as Id<"documentVersions"> });
  };
  await type(" More.");
  await save();
  await as("lead").mutation(api.liveDrafts.keepOpen, { documentId });
  await type(" An hour's work.");
  await restoreFirst();
  expect(await state("paralegal")).toMatchObject({ externalVersion: { reason: "unsaved-edits" } });
  const load = (who: Person) => codeOf(as(who).mutation(api.liveDrafts.discardEditsForExternal, { documentId }));
  // Loading the waiting version would drop what the lead has typed and not saved, so the paralegal
  // is refused and the text stays.
  expect(await load("paralegal")).toBe("PRECONDITION_FAILED");
  expect(await textOf()).toEqual(["MOTION", "Text. More. An hour's work."]);
  // The save makes a version of the lead's words first. With nothing unsaved left, the restored
  // one then comes in at once, and both texts are among the versions.
  await save();
  await restoreFirst();
  expect(await textOf()).toEqual(["MOTION", "Text."]);
  // Their own words everybody may drop.
  await type(" No.");
  await restoreFirst();
  expect(await load("lead")).toBe("done");
});

test("versions from elsewhere come into the draft, as proposals where people are writing, or wait", async () => {
  const { backend, as, documentId, matterId, state, generate, read, type, submit, textOf, versions } = await openDraft(
    "The first point.",
    "The end.",
  );
  // Nobody has typed since the draft was opened, so the new version replaces its text without
  // marks and leaves nothing to save.
  await generate({ draftStructure: { spec: specOf("The second point.", "The end.") } });
  expect(await textOf()).toEqual(["MOTION", "The second point.", "The end."]);
  expect(await state()).toMatchObject({ unsavedEdits: false });

  await type(" Mine.");
  await generate({ draftStructure: { spec: specOf("The third point.", "Added.", "The end.") } });
  // Each row starts with what is proposed for the block as a whole, followed by its pieces of text
  // with the names of their marks in front. A piece without a name is settled text.
  const marked = (await read()).children.map((block) => [
    block.attrs.suggestion ?? "",
    ...block.children.map((node) => node.marks.map(({ type: { name } }) => `${name}:`).join("") + node.text),
  ]);
  // Only the word that differs is marked, not its paragraph. The added paragraph is marked both as
  // a block and in its text, and " Mine." stays as plain text, though the new version doesn't have
  // it.
  expect(marked).toEqual([
    ["", "MOTION"],
    ["", "The ", "suggestionDelete:second", "suggestionInsert:third", " point."],
    ["insert", "suggestionInsert:Added."],
    ["", "The end. Mine."],
  ]);

  // What the assistant reads: what was typed, with what the newer file brought.
  const unsaved = () => as("lead").query(api.liveDrafts.unsavedTextAt, { matterId, path: PATH });
  // Proposals are read here as if they were accepted: "third" is in the text and "second" isn't.
  expect(await unsaved()).toEqual({ text: "MOTION\nThe third point.\nAdded.\nThe end. Mine." });

  const first = (await versions()).at(-1);
  await as("lead").mutation(api.documents.restoreVersion, { versionId: first?._id as Id<"documentVersions"> });
  // Number 4 is the restored one, after the first and the two that were generated. It waits
  // because " Mine." isn't saved.
  expect(await state()).toMatchObject({ externalVersion: { versionNumber: 4, reason: "unsaved-edits" } });
  await as("lead").mutation(api.liveDrafts.discardEditsForExternal, { documentId });
  expect(await textOf()).toEqual(["MOTION", "The first point.", "The end."]);
  await generate({});
  // Without a structure the fifth version can't come in, although the draft has nothing unsaved
  // after the loading above.
  expect(await state()).toMatchObject({ externalVersion: { versionNumber: 5, held: "no-structure" } });

  // Somebody has changed the paper in Word.
  wordFile = wordFileOf("Changed in Word.");
  // The import reads the file itself and puts its text in place of the draft's. wordFileOf writes
  // no heading, so MOTION is gone too.
  expect(await as("lead").action(api.liveDraftsNode.importForEditing, { documentId })).toEqual({ ok: true });
  expect(await textOf()).toEqual(["Changed in Word."]);

  // Whoever keeps the earlier text can save it over the newer version at once.
  wordFile = new Uint8Array([1]);
  await generate({});
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  expect(await state()).toMatchObject({ externalVersion: { versionNumber: 6 }, unsavedEdits: false });
  await as("lead").mutation(api.liveDrafts.dismissExternalVersion, { documentId });
  expect((await state())?.externalVersion).toBeUndefined();
  // While the version waits, nothing counts as unsaved. Once it is dismissed, the draft's text
  // differs from the newest file and can be saved over it, without a single key pressed.
  expect(await state()).toMatchObject({ unsavedEdits: true });
  await type("X");
  const { size } = (await read()).content;
  // Typing the X and taking it out again must not make the draft count as saved, because its text
  // still isn't that of the newest version.
  await submit("lead", new Transform(await read()).delete(size - 2, size - 1).steps);
  expect(await state()).toMatchObject({ unsavedEdits: true });
  expect(await textOf()).toEqual(["Changed in Word."]);
});

test("a court paper that was changed in Word is read with what was known of it before, and keeps its court", async () => {
  const { backend, as, documentId, generate, textOf, versions } = await openDraft("Text.");
  const court = { id: "fl-trial", font: "Arial", fontSizePt: 14, lineSpacing: 2 };
  await generate({ draftStructure: { spec: specOf("Built."), court } });
  for (const _ of ["saved in Word", "saved again"]) {
    // The clock stands still by itself, so it is moved on to give each version a time of its own.
    vi.setSystemTime(Date.now() + 5000);
    await generate({ byPerson: true });
  }
  // Newest first, the list holds the two versions made by a person, then the one that was built
  // with a court, then the first. Place 2 is therefore the built one.
  const builtId = (await versions())[2]?._id as Id<"documentVersions">;
  const earlierKey = (await backend.run((ctx) => ctx.db.get(builtId)))?.storageKey;
  vi.setSystemTime(Date.now() + 5000);
  // The file is read with the key and the spec of the built version, not of the two that came
  // after it from a person. The paper in the answer has sections only, and no court.
  readWithEarlier = (earlier) => {
    expect(earlier).toMatchObject({ earlierKey, earlierSpec: specOf("Built.") });
    return JSON.parse(specOf("Built. Changed."));
  };
  await as("lead").action(api.liveDraftsNode.importForEditing, { documentId });
  expect(await textOf()).toEqual(["MOTION", "Built. Changed."]);
  const newest = await backend.run((ctx) => ctx.db.query("editorStructures").order("desc").first());
  // What was read says nothing of a court, so the one stored here was carried over from the
  // earlier structure.
  expect(newest?.court).toEqual(court);
});

test("a Word file that is changed in place is read again with each version made elsewhere", async () => {
  const { backend, as, documentId, generate, type, read, textOf, state } = await openDraft("Text.");
  // Reading a new version is scheduled, not done within the call. Without this the checks would
  // look at the draft before the file was read.
  const settle = () => backend.finishAllScheduledFunctions(vi.runAllTimers);
  wordFile = wordFileOf("One two three.", "The end.");
  await generate({});
  await settle();
  await as("lead").action(api.liveDraftsNode.importForEditing, { documentId });
  await type(" Mine.");

  wordFile = wordFileOf("One 2 three.", "The end.");
  await generate({ byPerson: true });
  await settle();
  // The text of a block includes what is proposed to be removed as well as what is to be added, so
  // "two" and "2" stand side by side.
  expect(await textOf()).toEqual(["One two2 three.", "The end. Mine."]);
  expect((await read()).firstChild?.children.map(({ marks }) => marks[0]?.type.name)).toContain("suggestionInsert");
  expect((await state())?.externalVersion).toBeUndefined();
});

test("a letter or memo can be edited although it is named like a court paper", async () => {
  const { backend, as, matterId, generate } = await openDraft("Text.");
  // Another name and path make a second paper beside the one from openDraft. What is then read of
  // it is whatever `text` holds at that moment.
  const stateOf = async (filename: string) => {
    await generate({ filename, sourcePath: `Generated Documents/${filename}` });
    await backend.finishAllScheduledFunctions(vi.runAllTimers);
    const rows = await as("lead").query(api.documents.listGenerated, { matterId });
    const documentId = rows.find((row) => row.filename === filename)?._id as Id<"documents">;
    return as("lead").query(api.liveDrafts.forDocument, { documentId });
  };
  text = "SUPERIOR COURT OF THE DISTRICT OF COLUMBIA\nLAMONT LLC,\nPlaintiff,\nv.\nHARTWELL LLC,\nDefendant.";
  // A court, two parties and "v." make it a filing, and that is not opened for import here. The
  // memo and the letter below have names that sound like court papers, but texts that don't read
  // like one.
  expect(await stateOf("Reply to the motion.docx")).toMatchObject({ reason: "filing-awaits-editor-update" });
  text = "Notice to quit by e-mail\nTo: File\nQuestion presented\nMay a landlord give notice by e-mail?";
  expect(await stateOf("Notice to quit.docx")).toMatchObject({ state: "importable" });
  text = "September 11, 2026\nDear Mr. Aldous:\nWe disagree.\nSincerely,\nDaniel Okafor";
  expect(await stateOf("Reply to the notice.docx")).toMatchObject({ state: "importable" });
});

test("a court paper that can't be edited says what in its file is in the way", async () => {
  const { backend, as, matterId, generate } = await openDraft("Text.");
  text = "SUPERIOR COURT OF THE DISTRICT OF COLUMBIA\nLAMONT LLC,\nPlaintiff,\nv.\nHARTWELL LLC,\nDefendant.";
  // Gives false when the paper isn't unavailable at all, so the comparison fails then too, and not
  // only when the reasons differ.
  const obstaclesOf = async (filename: string, ...lines: string[]) => {
    wordFile = wordFileOf("IN THE SUPERIOR COURT OF THE DISTRICT OF COLUMBIA", ...lines);
    await generate({ filename, sourcePath: `Generated Documents/${filename}` });
    await backend.finishAllScheduledFunctions(vi.runAllTimers);
    const rows = await as("lead").query(api.documents.listGenerated, { matterId });
    const documentId = rows.find((row) => row.filename === filename)?._id as Id<"documents">;
    const state = await as("lead").query(api.liveDrafts.forDocument, { documentId });
    return state?.state === "unavailable" && [state.reason, state.obstacles];
  };
  // Closes the text and the run that wordFileOf has opened, adds a run with the reference to the
  // note, and opens a new one for the closing tags that follow. The XML stays well formed that
  // way.
  const note = 'As said.</w:t></w:r><w:r><w:footnoteReference w:id="1"/></w:r><w:r><w:t>';
  expect(await obstaclesOf("Motion to dismiss.docx", note)).toEqual([
    "filing-awaits-editor-update",
    ["It has footnotes or endnotes."],
  ]);
  // Nothing in this file is in the way, so no obstacles are named, although the paper still can't
  // be edited.
  expect(await obstaclesOf("Motion to compel.docx", "Text.")).toEqual(["filing-awaits-editor-update", undefined]);
});

test("a paper that was imported into sections is read anew once nobody writes in it", async () => {
  const { backend, as, documentId, type, textOf, save } = await openDraft("Text.");
  const settle = () => backend.finishAllScheduledFunctions(vi.runAllTimers);
  // Lets 100 seconds pass, keeps the draft open as an editor window would, and waits for the work
  // that is scheduled.
  const open = async () => {
    vi.advanceTimersByTime(100_000);
    await as("lead").mutation(api.liveDrafts.keepOpen, { documentId });
    await settle();
  };
  wordFile = wordFileOf("As in the file.");
  await open();
  // The structure came together with its version here and not from an import, so the Word file
  // isn't read again.
  expect(await textOf()).toEqual(["MOTION", "Text."]);

  // An import comes later than its version.
  vi.advanceTimersByTime(5000);
  // Inserts the structure a second time to give it a later time than its version. The id and the
  // creation time are left out, as the database sets both itself.
  await backend.run(async (ctx) => {
    const [row] = await ctx.db.query("editorStructures").collect();
    if (!row) throw new Error("The draft has no structure.");
    const { _id, _creationTime, ...structure } = row;
    await ctx.db.insert("editorStructures", structure);
  });
  await type(" Mine.");
  await open();
  // The typed words aren't saved, so reading anew has to wait. After they are dropped, the next
  // opening takes the text from the file.
  expect(await textOf()).toEqual(["MOTION", "Text. Mine."]);
  await as("lead").mutation(api.liveDrafts.discardEdits, { documentId });
  await open();
  expect(await textOf()).toEqual(["As in the file."]);
  expect((await save()).superseded).toBe(false);
});

test("what one reply mends in its own new paper is no proposal, unless somebody has saved words of theirs", async () => {
  const { as, matterId, documentId, generate, type, textOf, save } = await openDraft("Text.");
  const chatId = await as("lead").mutation(api.chats.createChat, { matterId });
  const place = { id: "p1", kind: "desktop" as const, label: "Mac" };
  await as("lead").mutation(api.chats.startLocalTurn, { chatId, content: "Draft it.", place });
  // These versions carry the chat, which ties them to the turn that was started above.
  const write = (text: string) => generate({ generatedFromChatId: chatId, draftStructure: { spec: specOf(text) } });
  await write("One.");
  await as("lead").mutation(api.liveDrafts.keepOpen, { documentId });
  await write("Two.");
  // Had "Two." come as a proposal, "One." would still be in the text beside it. The draft is open,
  // but nobody has typed in it.
  expect(await textOf()).toEqual(["MOTION", "Two."]);
  await type(" Mine.");
  await save();
  await write("Three.");
  // Looks for a whole paragraph with exactly these words. It is still in the draft, so the third
  // text didn't simply replace what somebody had saved.
  expect(await textOf()).toContain("Two. Mine.");
});

async function openUploadedDraft() {
  const draft = await openDraft("One two three.");
  const { backend, as, matterId, documentId, generate } = draft;
  const uploaded = { source: "upload", provenance: "firm_work_product", sourcePath: undefined } as const;
  // Turns the generated paper into an uploaded one directly in the database. Setting a field to
  // undefined in a patch removes it, so the paper has no path any more.
  await backend.run((ctx) => ctx.db.patch(documentId, { ...uploaded, diskPlace: undefined }));
  const chatId = await as("lead").mutation(api.chats.createChat, { matterId });
  const place = { id: "p1", kind: "desktop" as const, label: "Mac" };
  // The paper, the turn and the revision get times a second apart, in this order.
  vi.advanceTimersByTime(1000);
  await as("lead").mutation(api.chats.startLocalTurn, { chatId, content: "Write 2 as a figure.", place });
  vi.advanceTimersByTime(1000);
  const revise = () =>
    generate({
      generatedFromChatId: chatId,
      draftStructure: { spec: specOf("One 2 three.") },
      base: { contentUpdatedAt: 0 },
    });
  return { ...draft, revise };
}

test("the assistant's revision of a draft that the firm uploaded is a version of it, and proposals to who has it open", async () => {
  const { as, matterId, documentId, revise, type, read, versions } = await openUploadedDraft();
  await type(" Mine.");
  await revise();
  const papers = await as("lead").query(api.documents.listGenerated, { matterId });
  // There is one paper with the id of the upload, and the revision has given it a path. It has
  // also left the list of the firm's own work.
  expect(papers).toMatchObject([{ _id: documentId, sourcePath: PATH }]);
  expect(await as("lead").query(api.documents.listFirmWorkProduct, { matterId })).toEqual([]);
  expect(await versions()).toHaveLength(2);
  // Both the old and the new word are there, so the change came as a proposal, next to the lead's
  // unsaved words.
  expect((await read()).lastChild?.textContent).toBe("One two2 three. Mine.");
});

test("an uploaded draft that somebody saves while the assistant revises it stays as saved", async () => {
  const { backend, as, matterId, documentId, revise, type, textOf, save } = await openUploadedDraft();
  await type(" Mine.", "paralegal");
  await save();
  await backend.run(async (ctx) => {
    // Takes the mark of being open off each draft, as if nobody had the paper in front of them any
    // more. What keeps the revision away is then the save alone.
    for (const { _id } of await ctx.db.query("liveDrafts").collect()) await ctx.db.patch(_id, { openUntil: undefined });
  });
  await revise();
  const papers = await as("lead").query(api.documents.listGenerated, { matterId });
  // Sorting compares the rows as text, so the one that starts with "false" comes first. The
  // revision has become a paper of its own that points to the path it stands beside.
  expect(papers.map(({ _id, filename, besides }) => [_id === documentId, filename, besides]).sort()).toEqual([
    [false, "Motion (Tolvo’s version).docx", PATH],
    [true, "Motion.docx", undefined],
  ]);
  expect((await textOf()).at(-1)).toBe("One two three. Mine.");
});

test("what somebody changes in the Word file is told as theirs", async () => {
  const { state, generate, read, type, textOf, versions } = await openDraft("One two three.");
  const byPerson = true;
  await generate({ byPerson, draftStructure: { spec: specOf("One 2 three.") } });
  // The version counts as one from the editor and carries the lead's name, although it came in the
  // same way as those of the assistant.
  expect((await versions())[0]).toMatchObject({ source: "editor", byAgent: false, actor: "lead" });
  expect(await textOf()).toEqual(["MOTION", "One 2 three."]);

  await type(" Mine.");
  await generate({ byPerson, draftStructure: { spec: specOf("One 2 four.") } });
  // The removed word and the added one both carry the lead as author. Pieces without a mark have
  // none, and that includes what was typed in the draft.
  const authors = (await read()).lastChild?.children.map(({ text, marks }) => [text, marks[0]?.attrs.author]);
  expect(authors).toEqual([
    ["One 2 ", undefined],
    ["three", "lead"],
    ["four", "lead"],
    [". Mine.", undefined],
  ]);
  // Without a structure it has to wait, and the reason tells that a person made it.
  await generate({ byPerson });
  expect(await state()).toMatchObject({ externalVersion: { held: "no-structure", reason: "by-person" } });
});

test("a paper that is too large for the editor is refused, and no later version fails for it", async () => {
  // 9,000 rows with two cells each make 18,000 cells.
  const cells = Array.from({ length: 9000 }, (_, row) => [String(row), "x"]);
  const large = JSON.stringify({
    sections: [{ heading: "", content: [], table: { headers: ["A", "B"], rows: cells } }],
  });
  const { as, documentId, matterId, state, generate, type, textOf } = await openDraft("Text.");
  await generate({ draftStructure: { spec: large } });
  expect(await state()).toMatchObject({ externalVersion: { versionNumber: 2, held: "no-structure" } });
  await as("lead").mutation(api.liveDrafts.dismissExternalVersion, { documentId });
  // Typing still works after the large version was dismissed, so the draft isn't stuck on a file
  // that it couldn't take up.
  await type(" More.");
  expect(await textOf()).toEqual(["MOTION", "Text. More."]);

  await generate({ draftStructure: { spec: large }, sourcePath: "Generated Documents/Chronology.docx" });
  const rows = await as("lead").query(api.documents.listGenerated, { matterId });
  const other = rows.find((row) => row._id !== documentId)?._id as Id<"documents">;
  expect(await as("lead").query(api.liveDrafts.forDocument, { documentId: other })).toMatchObject({
    reason: "too-large",
  });
  // As a paper of its own the same text has no earlier draft to fall back on. Opening it answers
  // with ok false and throws nothing.
  expect(await as("lead").action(api.liveDraftsNode.openForEditing, { documentId: other })).toMatchObject({
    ok: false,
  });
});

test("only what people write counts as edited since the check, not what is proposed in an open draft", async () => {
  const { backend, as, matterId, documentId, generate, read, submit, type, state } = await openDraft("Text.");
  const isEdited = async () => (await as("lead").query(api.docQuality.getForDocument, { documentId }))?.isEditedSince;
  const write = (...sections: [string, string][]) => {
    const spec = JSON.stringify({ sections: sections.map(([heading, text]) => ({ heading, content: [text] })) });
    return generate({ draftStructure: { spec } });
  };
  await write(["FACTS", "One two."], ["FEES", "Three or four."], ["END", "Five."]);
  // From here on somebody has the draft open, so the next version comes as proposals even though
  // nobody has typed.
  await as("lead").mutation(api.liveDrafts.keepOpen, { documentId });
  // The sections after a removed one are counted anew.
  await write(["FACTS", "One 2."], ["END", "Five."]);
  const lintVerdict = { pass: true, rules: [] };
  await backend.run((ctx) => ctx.db.insert("docQuality", { documentId, matterId, lintVerdict }));
  // The proposals alone make the draft differ from its file, but no person has written them. The
  // two answers therefore differ here.
  expect(await state()).toMatchObject({ unsavedEdits: true });
  expect(await isEdited()).toBe(false);

  await type(" Mine.");
  expect(await isEdited()).toBe(true);
  const typed = await read();
  const end = typed.content.size - 1;
  await submit("lead", new Transform(typed).delete(end - " Mine.".length, end).steps);
  expect(await isEdited()).toBe(false);

  const doc = await read();
  // The first block is the heading and the second its paragraph, so the paragraph begins where the
  // size of the heading ends. It is replaced by itself with the proposals accepted, and deciding
  // on a proposal doesn't count as editing.
  const [heading, facts] = doc.children as [Node, Node];
  const accepted = decided(facts, "accepted") as Node;
  const from = heading.nodeSize;
  await submit("lead", new Transform(doc).replaceWith(from, from + facts.nodeSize, accepted).steps);
  expect(await isEdited()).toBe(false);

  // Words in a passage that is to go stay when it goes.
  const inRemoved = (await read()).children.slice(0, 4).reduce((size, block) => size + block.nodeSize, -1);
  await submit("paralegal", new Transform(await read()).insert(inRemoved, paperSchema.text(" Kept.")).steps);
  expect((await read()).child(3).textContent).toBe("Three or four. Kept.");
  expect(await isEdited()).toBe(true);
});

test("undecided proposals outlive the next versions, and none comes unseen while a draft is saved", async () => {
  const { as, documentId, state, generate, read, type, textOf, save, versions } =
    await openDraft("One two three four.");
  await type(" Mine.");
  await generate({ draftStructure: { spec: specOf("One 2 three four.") } });
  const missingInFile = () => as("lead").query(api.liveDrafts.missingInFile, { documentId });
  expect(await missingInFile()).toMatchObject({ hasUnsavedEdits: true, hasUndecidedChanges: true });
  expect(await save()).toEqual({ superseded: false });
  // Saving takes care of what was typed, but decides nothing: the change from "two" to "2" is
  // still a proposal.
  expect(await missingInFile()).toMatchObject({ hasUnsavedEdits: false, hasUndecidedChanges: true });
  // Dropping edits goes back to the saved state, and that has to bring the open proposal along.
  // The second round checks that it is still so after the first.
  for (const dropped of ["X", "Y"]) {
    await type(dropped);
    await as("lead").mutation(api.liveDrafts.discardEdits, { documentId });
    expect(await missingInFile()).toMatchObject({ hasUnsavedEdits: false, hasUndecidedChanges: true });
  }
  await generate({ draftStructure: { spec: specOf("One two three five. Mine.") } });
  const words = (await read()).lastChild?.children.map(
    ({ text, marks }) => `${marks[0]?.type.name.slice(10) ?? ""} ${text}`,
  );
  // The name of each mark is shown without its first ten letters, "suggestion". The new version
  // still says "two", yet the older proposal for it stays, and the one from "four" to "five" joins
  // it.
  expect(words).toEqual([" One ", "Delete two", "Insert 2", "  three ", "Delete four", "Insert five", " . Mine."]);

  const [newest] = await versions();
  const restore = () => as("lead").mutation(api.documents.restoreVersion, { versionId: newest?._id as never });
  await type(" More.");
  // A version is restored while the save is being built. The save then reports that it was
  // overtaken, and the fifth version waits in place of coming in unseen.
  whileBuilding = restore;
  expect(await save()).toEqual({ superseded: true });
  expect(await state()).toMatchObject({ externalVersion: { versionNumber: 5, reason: "unsaved-edits" } });
  whileBuilding = undefined;
  expect(await save()).toEqual({ superseded: false });
  await restore();
  // After the second save nothing is unsaved, but the two proposals are still open. That alone is
  // enough to keep the restored version waiting.
  expect(await state()).toMatchObject({ externalVersion: { reason: "undecided" } });
  expect((await textOf()).at(-1)).toContain("More.");
  await as("lead").mutation(api.liveDrafts.discardEditsForExternal, { documentId });
  expect((await state())?.externalVersion).toBeUndefined();
});

test("a guest who saves what the firm has typed in their paper can't change it any more", async () => {
  const { as, backend, people, documentId, type, textOf } = await openDraft("We have paid.");
  // Changes the records directly, so that the guest has brought the paper in and made its only
  // version.
  await backend.run(async (ctx) => {
    const place = await ctx.db.query("projectMembers").first();
    if (place) await ctx.db.patch(place._id, { role: "member" });
    await ctx.db.patch(documentId, { uploadedBy: people.guest, provenance: "received" });
    const version = await ctx.db.query("documentVersions").first();
    if (version) await ctx.db.patch(version._id, { actorUserId: people.guest });
  });
  const save = () => codeOf(as("guest").action(api.liveDraftsNode.saveVersion, { documentId }));
  await type(" On May 1.", "guest");
  // The entries of the array are awaited one after the other, so the typing comes after the save.
  // As long as the guest has saved only their own words, they can go on.
  expect([await save(), await codeOf(type(" In cash.", "guest"))]).toEqual(["done", "done"]);
  await type(" No receipt was sent.", "lead");
  // This save takes in what the lead typed. It goes through, but the guest's next words are
  // refused and are missing from the text below.
  expect([await save(), await codeOf(type(" But by mail.", "guest"))]).toEqual(["done", "FORBIDDEN"]);
  expect(await textOf()).toEqual(["MOTION", "We have paid. On May 1. In cash. No receipt was sent."]);
});

test("a guest reads a draft as it is since they came, and nothing that the firm had taken out of it before", async () => {
  const { as, backend, people, matterId, syncId, read, submit, type, textOf } = await openDraft("Text.");
  await type(" We would settle for less.");
  // The heading takes 8 places, so "Text." runs from 9 to 14. From 13 to 39 are its full stop and
  // the new sentence without its own, 26 characters in all, which leaves "Text." again.
  await submit("lead", new Transform(await read()).delete(13, 39).steps);
  vi.setSystemTime(Date.now() + 1000);
  // The clock was moved on first, so this person comes to the matter after the sentence was taken
  // out.
  await backend.run((ctx) => ctx.db.insert("projectMembers", { matterId, userId: people.stranger, role: "viewer" }));
  const guest = as("stranger");
  const shown = async (upTo?: number) => {
    const { version, content = "" } = (await guest.query(api.liveDrafts.getSnapshot, { syncId, upTo })) ?? {};
    return [version, paperSchema.nodeFromJSON(JSON.parse(content)).lastChild?.textContent];
  };
  const stepsAfter = async (after: number) => (await guest.query(api.liveDrafts.getSteps, { syncId, after })).steps;
  expect(await textOf()).toEqual(["MOTION", "Text."]);
  // Typing was step 1 and deleting step 2. Even when version 1 is asked for, the answer is version
  // 2, because version 1 still has the sentence.
  expect([await shown(), await shown(1)]).toEqual([
    [2, "Text."],
    [2, "Text."],
  ]);
  vi.setSystemTime(Date.now() + 1000);
  await type(" We rely on Rule 4.");
  // Steps from before they came are held back, whatever number is asked for. The first that they
  // get is the one after version 2.
  expect([await stepsAfter(-9), await stepsAfter(1)]).toEqual([[], []]);
  expect(await stepsAfter(2)).toEqual([expect.stringContaining("Rule 4")]);
  expect(await shown()).toEqual([3, "Text. We rely on Rule 4."]);
});

test("a guest doesn't read in a draft what a file that the editor can't take up had replaced before they came", async () => {
  const { as, backend, people, matterId, syncId, generate, state } = await openDraft("We would settle for less.");
  const member = { matterId, userId: people.stranger, role: "viewer" as const };
  // The new file can't be taken up, so the draft still shows the words of the first version, which
  // that file has replaced.
  await generate({});
  expect(await state()).toMatchObject({ externalVersion: { held: "no-structure" } });
  vi.setSystemTime(Date.now() + 1000);
  await backend.run((ctx) => ctx.db.insert("projectMembers", member));
  const reads = async (person: Person) => (await as(person).query(api.liveDrafts.getSnapshot, { syncId })) !== null;
  // The lead and the guest were there while those words were in the paper. Whoever came after the
  // new file gets null in place of an old text.
  expect([await reads("lead"), await reads("guest"), await reads("stranger")]).toEqual([true, true, false]);
});

test("what a check had found in words that were taken out is kept for a restored version, and shown to nobody", async () => {
  const { as, backend, documentId, read, submit, save } = await openDraft("We ask for more. [FLOOR: 120,000]");
  const item = { pattern: "blank", match: "[FLOOR: 120,000]", unit: 2, unitKind: "paragraph" as const, snippet: "" };
  // Its match stays in the paper, but its snippet quotes the passage that is taken out next.
  const left = { ...item, match: "We ask", snippet: "We ask for more. [FLOOR: 120,000]" };
  const reviewFlags = { scanned: true, citationsSwept: true, count: 2, scannedAt: 1, items: [item, left] };
  await backend.run((ctx) => ctx.db.patch(documentId, { reviewFlags }));
  // The paragraph starts at 9 and "We ask for more." has 16 characters, so the blank and the
  // bracket after it run from 25 to 42.
  await submit("lead", new Transform(await read()).delete(25, 42).steps);
  await save();
  const flags = (await backend.run((ctx) => ctx.db.get(documentId)))?.reviewFlags;
  // The finding whose words are gone moves to `mended` and no longer counts. The other keeps its
  // old snippet in the database.
  expect(flags).toMatchObject({ count: 1, items: [left], mended: [item] });
  const shown = await as("guest").query(api.documents.get, { documentId });
  // What goes out has no `mended`, and the snippet is emptied because it still quotes the removed
  // words.
  expect(shown?.reviewFlags).toEqual({ ...reviewFlags, count: 1, items: [{ ...left, snippet: "" }] });
});
