/** Installs what a new machine lacks: the packages, and the system programs where that can be done unasked. */
import { spawn, spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { delimiter } from "node:path";
import { fileURLToPath } from "node:url";

const root = fileURLToPath(new URL("..", import.meta.url));

/** The program each Debian package is needed for; a package with a Python module names it after "python:". */
const SYSTEM_PROGRAMS = [
  ["chromium", "chromium"],
  ["ripgrep", "rg"],
  ["bubblewrap", "bwrap"],
  ["ffmpeg", "ffmpeg"],
  ["procps", "ps"],
  ["poppler-utils", "pdftotext"],
  ["tesseract-ocr", "tesseract"],
  ["libheif-examples", "heif-convert"],
  ["espeak-ng", "espeak-ng"],
  ["python3", "/usr/bin/python3"],
  ["python3-pypdf", "python:pypdf"],
  ["python3-docx", "python:docx"],
  ["python3-openpyxl", "python:openpyxl"],
  ["python3-fitz", "python:fitz"],
  ["python3-pil", "python:PIL"],
  ["python3-olefile", "python:olefile"],
  ["python3-xlrd", "python:xlrd"],
  ["python3-reportlab", "python:reportlab"],
  ["fonts-liberation", "/usr/share/fonts/truetype/liberation"],
  ["fonts-texgyre", "/usr/share/texmf/fonts/opentype/public/tex-gyre"],
];

/** They draw, print and convert Word, Excel and PowerPoint files; everything else works without them. */
export const OFFICE_PROGRAMS = [
  ["libreoffice-writer-nogui", "/usr/lib/libreoffice/program/libswlo.so"],
  ["libreoffice-calc-nogui", "/usr/lib/libreoffice/program/libsclo.so"],
  ["libreoffice-impress-nogui", "/usr/lib/libreoffice/program/libsdlo.so"],
];

/** @param {string[][]} further programs that only the caller needs, in the same form */
export function setUp(further = []) {
  installPackages();
  if (process.platform === "linux") installSystemPrograms([...SYSTEM_PROGRAMS, ...further]);
  else nameMissingPrograms();
}

/** They are large, and neither a slow download nor a failed one may hold up the window. */
export function installOfficePrograms() {
  const missing = process.platform === "linux" ? missingPackages(OFFICE_PROGRAMS) : [];
  const isMissing = missing.length > 0 || (process.platform !== "linux" && !isThere("soffice"));
  if (!isMissing) return;
  const aptGet = findAptGet();
  const uses = "to show, print and convert Word, Excel and PowerPoint files as they are";
  if (missing.length === 0 || !aptGet) return console.log(`Please install LibreOffice ${uses}.`);
  console.log(`Installing LibreOffice in the background, ${uses}.`);
  const command = `${aptGet} update; ${aptGet} install -y --no-install-recommends ${missing.join(" ")}`;
  // It goes on when the application is closed: half an installation would be in the way of the next one.
  const child = spawn("sh", ["-c", command], { stdio: "ignore", detached: true });
  child.on("exit", (code) => {
    if (code !== 0) console.error(`LibreOffice could not be installed. Please install ${missing.join(", ")}.`);
  });
  child.unref();
}

/** Elsewhere the application starts without them, and only some documents can't be read. */
function nameMissingPrograms() {
  const missing = ["python3", "ffmpeg", "pdftotext", "tesseract"].filter((program) => !isThere(program));
  if (missing.length > 0) console.log(`Please install these programs to read every document: ${missing.join(", ")}.`);
}

function installPackages() {
  const wanted = readPackages("package-lock.json");
  const installed = readPackages("node_modules/.package-lock.json");
  const isInstalled = Object.entries(wanted).every(
    ([path, entry]) => path === "" || entry.optional || installed[path]?.version === entry.version,
  );
  if (isInstalled) return;
  console.log("Installing packages…");
  run(process.platform === "win32" ? "npm.cmd" : "npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"]);
}

/** @param {string} file @returns {Record<string, { version?: string, optional?: boolean }>} */
function readPackages(file) {
  return existsSync(root + file) ? JSON.parse(readFileSync(root + file, "utf8")).packages : {};
}

/** @param {string[][]} programs */
function installSystemPrograms(programs) {
  const missing = missingPackages(programs);
  if (missing.length === 0) return;
  const aptGet = findAptGet()?.split(" ");
  if (!aptGet) {
    console.error(`Please install these programs, then start again: ${missing.join(", ")}.`);
    process.exit(1);
  }
  console.log(`Installing ${missing.join(", ")}…`);
  run(aptGet[0] ?? "", [...aptGet.slice(1), "update"]);
  run(aptGet[0] ?? "", [...aptGet.slice(1), "install", "-y", "--no-install-recommends", ...missing]);
}

/** @param {string[][]} programs */
const missingPackages = (programs) =>
  programs.filter(([, program]) => !isThere(program ?? "")).map(([name]) => name ?? "");

/** The command that installs packages unasked; it waits for another installation to end. */
function findAptGet() {
  const asRoot = process.getuid?.() === 0 ? "" : "sudo -n ";
  if (!isThere("apt-get") || (asRoot && spawnSync("sudo", ["-n", "true"]).status !== 0)) return undefined;
  return `${asRoot}env DEBIAN_FRONTEND=noninteractive apt-get -qq -o DPkg::Lock::Timeout=600`;
}

/** @param {string} program a name on PATH, a path, or `python:` and a module */
function isThere(program) {
  if (program.startsWith("/")) return existsSync(program);
  if (program.startsWith("python:")) {
    // Where Debian puts them; asking Python itself takes a tenth of a second each.
    if (existsSync(`/usr/lib/python3/dist-packages/${program.slice(7)}`)) return true;
    return spawnSync("/usr/bin/python3", ["-c", `import ${program.slice(7)}`]).status === 0;
  }
  const name = process.platform === "win32" ? `${program}.exe` : program;
  return (process.env.PATH ?? "").split(delimiter).some((folder) => existsSync(`${folder}/${name}`));
}

/** @param {string} command @param {string[]} args */
function run(command, args) {
  const { status, stdout, stderr } = spawnSync(command, args, { cwd: root, encoding: "utf8", stdio: "pipe" });
  if (status === 0) return;
  console.error(`${command} ${args.join(" ")} failed:\n${stdout}\n${stderr}`);
  process.exit(1);
}
