/**
 * Makes an office drive as firms have them: numbered folders, "old" ones, copies, loose files, names in other letters,
 * deep paths, links, empty and locked folders. The same number gives the same disk.
 * usage: node scripts/messy-disk.mjs FOLDER [clients, 60] [seed, 1]
 */
import { chmodSync, cpSync, mkdirSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";

const GIVEN = "James Henry Aylin Tomás Noor Grace Jürgen Zoë Søren Mei Amara Élodie Piotr Kofi".split(" ");
const FAMILY = "Henry James Herrera Müller O'Neil Okafor Lindqvist Yıldız Nguyễn Smith-Jones Delgado Brandt".split(" ");
const COMPANIES = ["Birch Supply, Inc.", "Calloway Farms LLC", "Çelik & Söhne GmbH", "The Harbor Company", "李記飯店"];
const CASES = ["Lease dispute", "Car accident", "Estate", "v. Meridian Foods", "Trademark", "Divorce", "Water rights"];
const PAPERS = ["Complaint.pdf", "Letter to counsel.docx", "Notes.txt", "Ärztlicher Bericht.pdf", "Scan 0001.tif"];

/**
 * @param {string} root
 * @param {{ clients?: number, seed?: number }} [options]
 */
export function makeMessyDisk(root, { clients = 60, seed = 1 } = {}) {
  // Every choice below draws from this one sequence, so adding, dropping or reordering a draw
  // changes what the same seed makes from there on.
  const next = randomFrom(seed);
  const below = (/** @type {number} */ end) => Math.floor(next() * end);
  /** @type {<T>(items: readonly T[]) => T} */
  const pick = (items) => /** @type {any} */ (items[below(items.length)]);
  const chance = (/** @type {number} */ share) => next() < share;
  let written = 0;
  // The default text carries the seed and a running number, so papers are equal only where a text
  // is passed in or a folder is copied.
  const write = (/** @type {string} */ path, text = `Paper ${seed}-${written}: ${"x".repeat(below(400))}`) => {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text);
    // Folders are known by their oldest files, so these must differ in age.
    const time = 1_500_000_000 + 3600 * written++;
    // In seconds and an hour apart: the first file gets 1_500_000_000, the second 1_500_003_600.
    // Writing sets the present time, so this has to follow it.
    utimesSync(path, time, time);
  };
  const fill = (/** @type {string} */ folder) => {
    // One to five papers from the front of the list, so Complaint.pdf is always among them.
    for (const paper of PAPERS.slice(0, 1 + below(PAPERS.length))) {
      const place = chance(0.3) ? join(folder, pick(["Pleadings", "Medical records", "old"])) : folder;
      write(join(place, paper));
    }
    if (chance(0.2)) write(join(folder, "Copy of Notes.txt"), "The same note.");
    if (chance(0.2)) write(join(folder, "Notes (2).txt"), "The same note.");
    if (chance(0.1)) write(join(folder, "Setup.exe"), "MZ");
    // Only a missing argument calls up the default text, so this file really has no bytes.
    if (chance(0.1)) write(join(folder, "Empty.pdf"), "");
    if (chance(0.1)) write(join(folder, "~$Notes.docx"));
    // Eight names of 32 characters with their separators make 264, past the 260 of a classic
    // Windows path.
    if (chance(0.1)) write(join(folder, ...Array(8).fill("A folder with a rather long name"), "Deep.txt"));
  };

  mkdirSync(root, { recursive: true });
  // Two people whose names mirror each other. The link and the sealed case below rely on "Henry,
  // James".
  const names = new Set(["Henry, James", "James, Henry"]);
  while (names.size < clients) {
    const person = `${pick(FAMILY)}, ${pick(GIVEN)}`;
    // All five candidates are built before one is picked, so each round takes the same draws here.
    // A name already in the set adds nothing, and the loop goes round again.
    const name = pick([
      person,
      person,
      `${person} & ${pick(GIVEN)}`,
      pick(COMPANIES),
      `${pick(COMPANIES)} ${names.size}`,
    ]);
    names.add(chance(0.3) ? `${String(below(900) + 100).padStart(4, "0")} ${name}` : name);
  }
  for (const name of [...names].slice(0, clients)) {
    // Macs write an umlaut as two letters.
    const folder = join(root, chance(0.3) ? name.normalize("NFD") : name);
    const cases = new Set(Array.from({ length: 1 + below(3) }, () => pick(CASES)));
    // One to three draws, where a repeated title counts once. A dated folder runs from "2010-01"
    // to "2025-09".
    for (const title of cases)
      fill(join(folder, chance(0.3) ? `20${10 + below(16)}-0${1 + below(9)} ${title}` : title));
    if (chance(0.15)) mkdirSync(join(folder, "Empty case"), { recursive: true });
    if (chance(0.15)) write(join(folder, "Loose letter.docx"));
    const [first] = cases;
    if (first && chance(0.15)) {
      fill(join(folder, "Correspondence of 2019"));
      // The copy keeps the times of its files, so age can't tell it from the first. It doesn't
      // count in `written`.
      cpSync(join(folder, "Correspondence of 2019"), join(folder, "Correspondence of 2019 OLD 2"), {
        recursive: true,
        preserveTimestamps: true,
      });
    }
    if (chance(0.1)) cpSync(folder, `${folder} OLD`, { recursive: true, preserveTimestamps: true });
  }
  write(join(root, "Phone list.xlsx"));
  write(join(root, "Thumbs.db"));
  symlinkSync(join(root, "Henry, James"), join(root, "Shortcut to Henry"));
  // This comes after the loop, whose copying could fail on locked files. The modes change last,
  // because nothing could be written into "Sealed" afterwards.
  const locked = join(root, "Henry, James", "Sealed case");
  write(join(locked, "Open.txt"));
  write(join(locked, "Sealed", "Order.pdf"));
  write(join(locked, "Locked.pdf"));
  chmodSync(join(locked, "Locked.pdf"), 0);
  chmodSync(join(locked, "Sealed"), 0);
  return { clients: names.size, files: written };
}

/** @param {number} seed */
function randomFrom(seed) {
  // The state stays a signed 32-bit number: seed 1 begins at -1640531535.
  let state = (seed * 2654435761) | 0;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // The shift by 0 makes the bits a number from 0 to 4294967295, so the quotient stays below 1
    // and `pick` within its list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  const [folder, clients = "60", seed = "1"] = process.argv.slice(2);
  if (!folder) {
    console.error("usage: node scripts/messy-disk.mjs FOLDER [clients] [seed]");
    process.exit(1);
  }
  const made = makeMessyDisk(folder, { clients: Number(clients), seed: Number(seed) });
  console.log(`${folder}: ${made.clients} clients, ${made.files} files`);
}
