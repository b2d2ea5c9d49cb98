/*
 * Checks how folder names become proposed cases, and when a folder may go into a matter that the
 * firm holds already. The earlier tests feed names to the parsing functions and to proposeRows,
 * which turns a scan into rows with a client choice and a matter name. The later ones build the
 * backend's answers by hand and read the decision, the default choice and the wording that follow
 * from them. Disk and backend stay out of it: scans, clients and candidates are plain objects made
 * in place.
 */
import { expect, test } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { SAY } from "../../../shared/edition-words";
import { clientKeyOf, detectLayout, looksLikeCategoryFolder, nestedMatterName, parseCaseFolder } from "./case-folders";
import {
  choiceOptions,
  decideAll,
  decideImportTarget,
  decisionText,
  defaultChoice,
  type ImportCandidate,
  type Probed,
} from "./folder-to-matter";
import { type Client, newClientGroups, proposeRows } from "./proposed-cases";

// Numbers go in passes: "0042_ 17 - Lee v. Park" loses "0042_ ", then "17 - ". Seven digits are
// too many for a folder number, and "2020_" would leave nothing, so both stay whole. "vs" without
// a full stop splits no name, and "Jo" is too short to be taken for a client.
test.each([
  ["2021-045 Smith v. Birch Supply", "Smith", "Smith v. Birch Supply"],
  ["  0042_ 17 - Lee v. Park  ", "Lee", "Lee v. Park"],
  ["Smith vs Jones", "Smith vs Jones", "Smith vs Jones"],
  ["Garcia, Maria - Divorce", "Garcia, Maria", "Garcia, Maria - Divorce"],
  ["Jo - Estate", "Jo - Estate", "Jo - Estate"],
  ["Doe – Estate of Roe", "Doe", "Doe – Estate of Roe"],
  ["2020_", "2020_", "2020_"],
  ["1234567-Smith", "1234567-Smith", "1234567-Smith"],
  ["Mu\u0308ller v. Söhne", "Müller", "Müller v. Söhne"],
])("the folder %s", (folder, clientGuess, matterName) => {
  expect(parseCaseFolder(folder)).toEqual({ clientGuess, matterName });
});

// A case that begins with "v." gets the client's full name in front, another one the part before
// the comma. "Ann" is found inside "Annual", so nothing is added; the words of "Al Bo" have two
// letters and aren't looked for.
test.each([
  ["Smith, John", "v. Birch Supply", "Smith, John v. Birch Supply"],
  ["Smith, John", "2019-03 Car accident", "Smith - Car accident"],
  ["Ann Lee", "Annual review", "Annual review"],
  ["Al Bo", "Claim", "Al Bo - Claim"],
])("in the folder of %s the case %s", (client, folder, name) => expect(nestedMatterName(client, folder)).toBe(name));

test("a folder of a closed client brings them back, unless the firm has somebody of that name today", () => {
  const folder = { name: "Ann Lee - Lease", absPath: "/a", fileCount: 1, totalBytes: 1, truncated: false };
  const scan = { folders: [{ ...folder, directFileCount: 1, subdirs: [] }], looseFiles: 0, capped: false };
  const closed = { _id: "old" as Id<"parties">, name: "Ann Lee", isClosed: true };
  const current = { _id: "new" as Id<"parties">, name: "Ann Lee" };
  const chosen = (...clients: Client[]) => proposeRows(scan, "flat", clients)[0]?.clientChoice;
  // The last two differ in the order of the clients alone: the current one wins wherever it stands
  // in the list.
  expect([chosen(closed), chosen(closed, current), chosen(current, closed)]).toEqual([
    "existing:old",
    "existing:new",
    "existing:new",
  ]);
});

test("a client's folder may leave out the kind of company, or go by another name of theirs", () => {
  const client = (_id: string, name: string, ...aliases: string[]) => ({ _id: _id as Id<"parties">, name, aliases });
  const clients = [
    client("farms", "Calloway Farms, Inc."),
    client("harbor", "Harbor LLC"),
    client("inc", "Harbor Inc."),
  ];
  const bakery = client("bakery", "Hartwell Bakehouse LLC", "Hartwell Bakery");
  const choiceFor = (name: string) => {
    const folder = {
      name,
      absPath: "/a",
      fileCount: 1,
      totalBytes: 1,
      truncated: false,
      directFileCount: 1,
      subdirs: [],
    };
    return proposeRows({ folders: [folder], looseFiles: 0, capped: false }, "flat", [...clients, bakery])[0]
      ?.clientChoice;
  };
  // "Harbor" fits both the LLC and the Inc., so neither is picked and a new client is proposed.
  // "Harbor Inc" fits one exactly. "Calloway Farms LLC" names another form than the firm's "Inc.",
  // so it is new as well.
  expect(["Calloway Farms", "Hartwell Bakery", "Harbor Inc", "Harbor", "Calloway Farms LLC"].map(choiceFor)).toEqual([
    "existing:farms",
    "existing:bakery",
    "existing:inc",
    "new:harbor",
    "new:calloway farms llc",
  ]);
});

test("the number of a client's folder is no part of their name", () => {
  const folder = { absPath: "/a", fileCount: 1, totalBytes: 1, truncated: false };
  const scan = {
    folders: [
      { ...folder, name: "0341 Birch Supply, Inc.", directFileCount: 0, subdirs: [{ ...folder, name: "Estate" }] },
    ],
    looseFiles: 0,
    capped: false,
  };
  const birch = { _id: "birch" as Id<"parties">, name: "Birch Supply, Inc." };
  // The band keeps the folder's name as it is on disk, while client and matter name go without the
  // number. The matter takes the part before the comma, hence no "Inc." in it.
  expect(proposeRows(scan, "nested", [birch])[0]).toMatchObject({
    band: "0341 Birch Supply, Inc.",
    clientChoice: "existing:birch",
    matterName: "Birch Supply - Estate",
  });
});

test("the copy of a client's folder brings no second client", () => {
  const folder = { absPath: "/a", fileCount: 1, totalBytes: 1, truncated: false };
  const casesOf = (...names: string[]) => {
    const folders = names.map((name) => ({
      ...folder,
      name,
      directFileCount: 0,
      subdirs: [{ ...folder, name: "Will" }],
    }));
    const birch = { _id: "birch" as Id<"parties">, name: "Birch Supply" };
    const rows = proposeRows({ folders, looseFiles: 0, capped: false }, "nested", [birch]);
    return rows.map(({ clientChoice, matterName }) => [clientChoice, matterName]);
  };
  // A mark at the end of the client's folder moves to the end of the matter's name, so the two
  // cases called "Will" can still be told apart.
  expect(casesOf("Copy of Birch Supply", "0341 Birch Supply_old (2)")).toEqual([
    ["existing:birch", "Copy of Birch Supply - Will"],
    ["existing:birch", "Birch Supply - Will_old (2)"],
  ]);
  // Marks come off one at a time: first " - Copy (3)", then " OLD". Both folders end at "Smith,
  // John", whose key is "john smith".
  expect(casesOf("Smith, John", "Smith, John OLD - Copy (3)")).toEqual([
    ["new:john smith", "Smith - Will"],
    ["new:john smith", "Smith - Will OLD - Copy (3)"],
  ]);
  // Nobody else is called Ann.
  expect(casesOf("Ann Old")).toEqual([["new:ann old", "Ann Old - Will"]]);
});

test("files for a matter that is there bring no new client", () => {
  const counts = { fileCount: 1, totalBytes: 1, truncated: false, directFileCount: 1, subdirs: [] };
  const folders = ["Pruitt support mod", "Okafor v. Okafor"].map((name) => ({ name, absPath: `/${name}`, ...counts }));
  const [known, other] = proposeRows({ folders, looseFiles: 0, capped: false }, "flat", []);
  if (!known || !other) throw new Error("Each folder is a case.");
  const matterId = "m" as Id<"projects">;
  // Just the first row is set to go into a matter. Both are included below, so it is this choice
  // that keeps Pruitt out of the new clients.
  const rows = [{ ...known, targetChoice: { mode: "resync" as const, matterId } }, other];
  const groups = newClientGroups(rows.map((row) => ({ ...row, include: true })));
  expect([...groups.values()]).toEqual([{ name: "Okafor", count: 1 }]);
});

test("top folders vote on whether they are clients or cases", () => {
  const folder = (...subdirNames: string[]) => ({ subdirNames });
  const [client, aCase] = [folder("Lease", "Estate"), folder("Pleadings", "Smith v. Jones")];
  // A folder with as many drawers as other folders, or more, votes for cases. "Pleadings" is 1 of
  // 2, so aCase gives -1 and client +1: the sums are 0, 1 and 0, and a tie means flat. A folder
  // without subfolders has no vote.
  expect([detectLayout([client, aCase]), detectLayout([client, client, aCase]), detectLayout([folder()])]).toEqual([
    "flat",
    "nested",
    "flat",
  ]);
  // "E-mails" falls apart into "e" and "mails", and neither is a category word.
  expect(["01 - Correspondence", "Medical Records", "E-mails"].map(looksLikeCategoryFolder)).toEqual([
    true,
    true,
    false,
  ]);
});

// Two pieces around a comma are turned round, unless the second is a kind of company. "Smith,
// John, Jr." has three and keeps its order; "???" has no letter left and stands for itself.
test("one client has one key, however a folder writes the name; two clients have two", () => {
  const isOne = (...names: string[]) => new Set(names.map(clientKeyOf)).size === 1;
  expect(isOne("Smith, John", "John Smith", "  JOHN   smith ")).toBe(true);
  expect(isOne("Birch Supply, Inc.", "Birch Supply Inc")).toBe(true);
  expect(isOne("Mu\u0308ller, Zoë", "Zoë Müller")).toBe(true);
  expect(isOne("James, Henry", "Henry, James")).toBe(false);
  expect(isOne("李記飯店", "龍鳳飯店")).toBe(false);
  expect([clientKeyOf("???"), clientKeyOf("Smith, John, Jr.")]).toEqual(["???", "smith john jr"]);
});

/**
 * The name doubles as the id, so two matters made with one name count as the same matter.
 */
const matter = (name: string, more: Partial<ImportCandidate> = {}): ImportCandidate => ({
  matterId: name as Id<"projects">,
  name,
  status: "active",
  clientPartyId: "p1" as Id<"parties">,
  clientName: "John Smith",
  matchedBy: "fingerprint",
  fingerprint: "fp1:a",
  rootName: "Smith file",
  ...more,
});
/**
 * By default the client is a new one, so it can't speak for a match with p1 unless a test says so.
 * The overrides are spread last, which lets an explicit undefined take the fingerprint away.
 */
const probe = (
  matterName: string,
  byFingerprint: ImportCandidate[],
  { hidden = 0, byName = [], ...more }: Partial<Probed> & { hidden?: number; byName?: ImportCandidate[] } = {},
): Probed => ({
  folderName: matterName,
  fingerprint: "fp1:b",
  matterName,
  clientChoice: "new:x",
  result: { byFingerprint, fingerprintHiddenCount: hidden, byName },
  localLink: undefined,
  ...more,
});

test("a folder goes into a matter by itself only when its files and its name or client say so", () => {
  const smith = matter("smith  v. jones");
  // Brings a decision down to one word: what backs a link, why the first candidate needs asking,
  // or "hidden" when there is no candidate to show.
  const kindOf = (row: Probed) => {
    const decision = decideImportTarget(row);
    if (decision.kind === "linked") return decision.corroboration;
    return decision.kind === "ask" ? (decision.candidates[0]?.reason ?? "hidden") : decision.kind;
  };
  // Matching files need one more sign, the name or the client. A hidden match or an archived
  // matter leads to a question all the same. An empty folder has no files to compare, so it needs
  // both name and client.
  expect([
    kindOf(probe("Smith v. Jones", [smith])),
    kindOf(probe("Other", [smith], { clientChoice: "existing:p1" })),
    kindOf(probe("Other", [smith])),
    kindOf(probe("Smith v. Jones", [smith], { hidden: 1 })),
    kindOf(probe("Smith v. Jones", [matter("Smith v. Jones", { status: "archived" })])),
    kindOf(probe("Smith v. Jones", [], { byName: [matter("Smith v. Jones")] })),
    kindOf(probe("Smith v. Jones", [], { hidden: 1 })),
    kindOf(probe("Smith v. Jones", [])),
    // An empty folder
    kindOf(probe("Will", [], { fingerprint: undefined, byName: [matter("Will")], clientChoice: "existing:p1" })),
    kindOf(probe("Will", [], { fingerprint: undefined, byName: [matter("Will")] })),
  ]).toEqual([
    "name",
    "client",
    "fingerprint_uncorroborated",
    "fingerprint_duplicate",
    "fingerprint_archived",
    "name_other_folder",
    "hidden",
    "new",
    "name",
    "name_other_folder",
  ]);
  // A link remembered on this computer doesn't decide: the folder is still asked about and
  // defaults to a new matter. The link is just mentioned in the text.
  const linked = { localLink: smith.matterId };
  const asked = decideImportTarget(probe("Other", [smith], { ...linked, folderName: "Smith file" }));
  expect(defaultChoice(asked)).toEqual({ mode: "create" });
  expect(choiceOptions(asked)).toHaveLength(2);
  expect(decisionText(asked, SAY.firm)).toMatch(
    /^Not added .* differ; this computer linked this folder to it before\.$/,
  );
  // The folder's name no longer equals the matter's rootName, so the remembered link is left
  // unsaid.
  const copied = decideImportTarget(probe("Other", [smith], { ...linked, folderName: "Smith file (copy)" }));
  expect(decisionText(copied, SAY.firm)).not.toContain("linked");
});

test("a copy of a case's folder is another case, before and after both were imported", () => {
  const [first, copy] = [matter("Lease", { rootName: "Lease" }), matter("Lease OLD 2", { rootName: "Lease OLD 2" })];
  const ofClient = { clientChoice: "existing:p1" };
  // Just the original has been imported, and both folders match it by files and client. The one
  // named like its rootName is linked; the copy is asked about instead of being poured into it.
  const half = decideAll([probe("Lease", [first], ofClient), probe("Lease OLD 2", [first], ofClient)]);
  expect(half.map(({ kind }) => kind)).toEqual(["linked", "ask"]);
  // Now both matters are candidates for both folders, and the rootName sends each folder to its
  // own.
  const whole = decideAll([probe("Lease", [first, copy], ofClient), probe("Lease OLD 2", [first, copy], ofClient)]);
  expect(whole).toMatchObject([{ target: first }, { target: copy }]);
});
