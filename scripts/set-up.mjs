/** Installs what a new machine lacks: the packages, and the system programs where that can be done unasked. */
import { spawnSync } from "node:child_process";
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

/** @param {string[][]} further programs that only the caller needs, in the same form */
export function setUp(further = []) {
  installPackages();
  if (process.platform === "linux") installSystemPrograms([...SYSTEM_PROGRAMS, ...further]);
  else nameMissingPrograms();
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
  const missing = programs.filter(([, program]) => !isThere(program ?? "")).map(([name]) => name ?? "");
  if (missing.length === 0) return;
  const asRoot = process.getuid?.() === 0 ? [] : ["sudo", "-n"];
  const canInstall = isThere("apt-get") && (asRoot.length === 0 || spawnSync("sudo", ["-n", "true"]).status === 0);
  if (!canInstall) {
    console.error(`Please install these programs, then start again: ${missing.join(", ")}.`);
    process.exit(1);
  }
  console.log(`Installing ${missing.join(", ")}…`);
  const aptGet = [...asRoot, "env", "DEBIAN_FRONTEND=noninteractive", "apt-get", "-qq"];
  run(aptGet[0] ?? "", [...aptGet.slice(1), "update"]);
  run(aptGet[0] ?? "", [...aptGet.slice(1), "install", "-y", "--no-install-recommends", ...missing]);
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
