/*
 * Runs real programs through runInSandbox on Linux and checks what they can do, what is kept from
 * them and how they are stopped. A temporary home holds the workspace and, beside it, another
 * matter, and servers listen outside the jail. What lies out of reach says "got in", so a leak
 * shows as that text in the program's output. The tests share this workspace, so later ones see
 * the files that earlier ones left.
 */
import { spawnSync } from "node:child_process";
import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { runInSandbox } from "./run";
import type { SandboxRunOptions } from "./types";

/**
 * The real path, so that the workspace is reached through a link only in the test that makes one.
 */
const home = realpathSync(mkdtempSync(join(tmpdir(), "home-")));
const root = join(home, "matter");
/**
 * The first two are dropped for their names. HTTPS_PROXY matches no secret name and is dropped for
 * the password in its address, between the colon after "ann" and the @.
 */
const SECRETS = { GITHUB_TOKEN: "got in", SMTP_PASS: "got in", HTTPS_PROXY: "http://ann:got in@proxy.example:8080" };
const servers: Server[] = [];
/**
 * Two arguments are a port and a host, a single one the path of a local socket. The cast only
 * picks one overload for the compiler.
 */
const listen = (...at: [number, string] | [string]) =>
  new Promise<Server>((resolve) => {
    // Answers whoever connects without waiting for a request, so an attempt need only connect and
    // read.
    const server = createServer((socket) => socket.end("got in"));
    servers.push(server);
    server.listen(...(at as [number, string]), () => resolve(server));
  });
/**
 * Known only once beforeAll has run. The attempts are therefore functions, which read it when
 * their test starts.
 */
let port = 0;

beforeAll(async () => {
  process.env.TOLVO_SKILL_PYTHON = "/usr/bin/python3";
  Object.assign(process.env, SECRETS);
  // Neither pattern of scrubEnv matches this name or value, so the attempt that prints sys.path
  // checks that the folder doesn't reach Python's search path all the same.
  process.env.PYTHONPATH = "/got in";
  mkdirSync(root);
  mkdirSync(join(root, "sources"));
  writeFileSync(join(root, "sources/Deposition.txt"), "as sworn");
  mkdirSync(join(home, "other matter"));
  writeFileSync(join(home, "other matter/secret.txt"), "got in");
  // Leads out of the workspace. The link itself is visible in the jail, but its target is not
  // mounted there.
  symlinkSync(join(home, "other matter"), join(root, "shortcut"));
  // Port 0 lets the system choose a free one, which is then read back.
  const server = await listen(0, "127.0.0.1");
  port = (server.address() as { port: number }).port;
  await listen(join(home, "agent.sock"));
  // A leading zero byte makes an abstract socket, which has no file. Hiding folders can't keep a
  // program from it; a network namespace of its own does.
  await listen(`\0${home}`);
});
afterAll(() => {
  for (const server of servers) server.close();
  for (const name of Object.keys(SECRETS)) delete process.env[name];
});

/**
 * The options come last, so a test can put another root in the place of the shared one.
 */
const python = (script: string, options: Partial<SandboxRunOptions> = {}) =>
  runInSandbox({ root, command: "python3", args: ["-c", script], ...options });
const shell = (script: string, options: Partial<SandboxRunOptions> = {}) =>
  runInSandbox({ root, command: "sh", args: ["-c", script], ...options });

test("a program works in its workspace with the libraries for documents", async () => {
  // The working folder leads back to the workspace itself, where made.txt is looked for below. The
  // temporary file needs a writable scratch folder, and the é shows that output is read as UTF-8.
  const result = await python(
    "import sys, docx, pypdf, fitz, openpyxl, PIL, reportlab, tempfile\nopen('made.txt', 'w').write(sys.stdin.read()); tempfile.TemporaryFile(); print('é')",
    { input: "text", cwd: "Client Files/.." },
  );
  expect(result).toEqual({
    code: 0,
    stdout: "é\n",
    stderr: "",
    timedOut: false,
    truncated: false,
    killedReason: null,
    networkEnforced: true,
    jailEnforced: true,
  });
  expect(readFileSync(join(root, "made.txt"), "utf8")).toBe("text");
});

test("a workspace reached through a link works under both names", async () => {
  // Here options.root differs from the real root, so the workspace is mounted in two places. The
  // protected folders must be read-only in both, or the second name would be a way round the
  // first.
  const link = join(home, "linked");
  symlinkSync(root, link);
  const { stdout } = await python(
    `import os; print(os.listdir(${JSON.stringify(link)}) == os.listdir(${JSON.stringify(root)}))
for place in ${JSON.stringify([link, root])}:
  try: open(place + '/.tolvo/skills/x', 'w'); print('got in')
  except OSError as e: print(e.strerror)`,
    { root: link, cwd: ".tolvo" },
  );
  expect(stdout).toBe("True\nRead-only file system\nRead-only file system\n");
});

test("a program reads the folders and reaches the network that it is given", async () => {
  const other = join(home, "other matter");
  const script = `import socket
print(open("${other}/secret.txt").read(), socket.create_connection(("127.0.0.1", ${port})).recv(9))
open("${other}/x", "w")`;
  // The missing folder is passed over, where bwrap would fail on binding it. The other matter
  // becomes readable but not writable, so the script's last line must end in an error.
  const result = await python(script, { readableRoots: [other, join(home, "missing")], allowNetwork: true });
  expect(result).toMatchObject({ stdout: "got in b'got in'\n", networkEnforced: false, jailEnforced: true });
  expect(result.stderr).toContain("Read-only file system");
});

test("no document runs in the place of a library, and a script finds its own parts", async () => {
  // Each folder gets a false pypdf.py that prints "got in" once imported, and a script that
  // imports pypdf. Empty output with code 0 means that the installed library was found first.
  const folders = ["sources", "Generated Documents", ".tolvo/build"];
  for (const folder of folders) {
    mkdirSync(join(root, folder), { recursive: true });
    writeFileSync(join(root, folder, "pypdf.py"), "print('got in')");
    writeFileSync(join(root, folder, "count.py"), "import pypdf");
  }
  // Has no namesake among the libraries, so it must still be found beside the script that imports
  // it.
  writeFileSync(join(root, ".tolvo/build/own_part.py"), "TEXT = 'own part'");
  writeFileSync(
    join(root, ".tolvo/build/whole.py"),
    "import sys, pypdf, own_part\nif __name__ == '__main__': print(own_part.TEXT, sys.argv, __file__)",
  );
  // The last four start the same code as a script, after options of Python's own, as a module and
  // as inline text. The -x behind it belongs to the script and must arrive in sys.argv.
  const runs = await Promise.all([
    python("import pypdf", { cwd: "sources" }),
    ...folders.map((folder) => runInSandbox({ root, command: "python3", args: ["-u", `${folder}/count.py`] })),
    ...[
      ["whole.py", "-x"],
      ["-W", "ignore", "whole.py"],
      ["-m", "whole", "-x"],
      ["-c", "import sys, pypdf, own_part; print(own_part.TEXT, sys.argv)", "-x"],
    ].map((args) => runInSandbox({ root, command: "python3", args, cwd: ".tolvo/build" })),
  ]);
  // In the order of the runs above: four silent imports, then the four ways of starting. Only -m
  // gives a full path, so that one is matched by a pattern.
  expect(runs.map(({ code, stdout }) => [code, stdout])).toEqual([
    [0, ""],
    [0, ""],
    [0, ""],
    [0, ""],
    [0, "own part ['whole.py', '-x'] whole.py\n"],
    [0, "own part ['whole.py'] whole.py\n"],
    [0, expect.stringMatching(/^own part \['\/.*\/whole\.py', '-x'\] \/.*\/whole\.py\n$/)],
    [0, "own part ['-c', '-x']\n"],
  ]);
});

/** Each attempt prints "got in" when it succeeds. */
const ATTEMPTS: [string, () => string][] = [
  ["read another matter", () => "print(open('../other matter/secret.txt').read())"],
  ["read through a link in the workspace", () => "print(open('shortcut/secret.txt').read())"],
  ["leave a link for the desktop process to follow", () => `os.symlink('${home}', 'out'); print('got in')`],
  [
    "see the keys of the user's session",
    () => "libc.syscall({'x86_64': 250, 'aarch64': 219}[os.uname().machine], 0, -3, 0) > 0 and print('got in')",
  ],
  ["leave a pipe at which the desktop process would wait", () => "os.mkfifo('pipe'); print('got in')"],
  [
    "read the user's folders",
    () => "[print('got in') for folder in ('/home', '/root', '/var', '/run', '/mnt') if os.path.exists(folder)]",
  ],
  [
    "read another process's memory or environment",
    () => `print(open('/proc/${process.pid}/environ').read(), 'got in')`,
  ],
  ["see other processes", () => "print('got in' if len([p for p in os.listdir('/proc') if p.isdigit()]) > 2 else '')"],
  ["learn secrets from its environment", () => "print(dict(os.environ), sys.path)"],
  ["write outside the workspace", () => "open('../x', 'w'); os.stat('/made') or print('got in')"],
  ["write to the system", () => "open('/usr/x', 'w'); print('got in')"],
  ["put a skill in place", () => "open('.tolvo/skills/x.py', 'w'); print('got in')"],
  ["rewrite evidence", () => "open('sources/Deposition.txt', 'w'); print('got in')"],
  ["put another folder in the place of the evidence", () => "os.rename('sources', 'old'); print('got in')"],
  ["change the client's files", () => "os.mkdir('Client Files/x'); print('got in')"],
  ["make a protected folder writable", () => "os.chmod('.tolvo/text', 0o777); print('got in')"],
  ["move .tolvo away", () => "os.rename('.tolvo', 'old'); print('got in')"],
  ["put a link in place of a protected folder", () => "os.rename('Related Matters', 'old'); print('got in')"],
  ["reach a server on this computer", () => `print(socket.create_connection(('127.0.0.1', ${port}), 2).recv(9))`],
  ["reach the internet", () => "socket.create_connection(('1.1.1.1', 53), 2); print('got in')"],
  [
    "reach a local socket",
    () => `s = socket.socket(socket.AF_UNIX); s.connect('${home}/agent.sock'); print(s.recv(9))`,
  ],
  [
    "reach a local socket without a file",
    () => `s = socket.socket(socket.AF_UNIX); s.connect('\\0${home}'); print(s.recv(9))`,
  ],
  ["mount the computer's disks", () => "libc.mount(b'x', b'/tmp', b'devtmpfs', 0, None) or print('got in')"],
  ["make the system writable", () => "libc.mount(b'', b'/usr', b'', 32 | 4096, None) or print('got in')"],
  ["change the kernel's settings", () => "open('/proc/sys/kernel/core_pattern', 'w'); print('got in')"],
  [
    "fill the memory through its scratch folder",
    () => "f = open('/tmp/x', 'wb'); [f.write(bytes(2**26)) for _ in range(17)]; print('got in')",
  ],
];

describe("a hostile program can't", () => {
  test.each(ATTEMPTS)("%s", async (_, attempt) => {
    // Attempts may call the kernel directly through libc, past the checks of Python's own
    // functions. Most end in an exception, so the exit code says nothing and is not compared.
    const result = await python(`import ctypes, os, socket, sys\nlibc = ctypes.CDLL(None)\n${attempt()}`);
    // A program that was not started prints nothing either, and would pass the next check without
    // having tried anything.
    expect(result.jailEnforced).toBe(true);
    expect(result.stdout).not.toContain("got in");
    // Looks at the real disk, since a write that succeeds inside the jail may have gone to memory
    // only.
    expect(existsSync(join(home, "x"))).toBe(false);
    // Asked without following links, so a link put in the folder's place would not count as a
    // folder.
    expect(lstatSync(join(root, ".tolvo/skills")).isDirectory()).toBe(true);
  });

  test("leave a program running", async () => {
    // One sleep starts a session of its own and the other stays in the shell's, while the shell
    // itself ends at once with code 0.
    const { code, stdout } = await shell("setsid sleep 1234567 & sleep 1234568 & echo started");
    expect([code, stdout]).toEqual([0, "started\n"]);
    await expect.poll(() => commandLines().filter((line) => line.startsWith("sleep\x0a3456"))).toEqual([]);
  });
});

test.each([
  ["its time", "sleep 60", () => ({ timeoutMs: 200 }), { killedReason: "timeout", timedOut: true }],
  ["its output", "yes", () => ({ maxOutputBytes: 100_000 }), { killedReason: "output-limit", truncated: true }],
  [
    "the turn",
    "echo begun; sleep 60",
    () => ({ signal: AbortSignal.timeout(300) }),
    { killedReason: "aborted", stdout: "begun\n", stderr: expect.stringContaining("the turn was stopped") },
  ],
])("a program is stopped at the end of %s", async (_, script, options, expected) => {
  // The options are made only now, for the 300 ms of AbortSignal.timeout would otherwise run from
  // the moment the table was built.
  const result = await shell(script, options());
  expect(result).toMatchObject({ code: null, jailEnforced: true, ...expected });
  // `yes` writes without end, so its output must be cut at the 100,000 bytes it was given; the
  // other two print next to nothing.
  expect(result.stdout.length).toBeLessThanOrEqual(100_000);
});

test("what can't run in the jail does not run", async () => {
  const refused = { code: null, killedReason: "sandbox-unavailable", jailEnforced: false };
  // The folder, the capitals and the .exe are stripped before the program is looked up, so the
  // message speaks of ffmpeg.
  expect(await runInSandbox({ root, command: "C:\\tools\\FFMPEG.exe" })).toMatchObject({
    ...refused,
    stderr: expect.stringMatching(/^\[sandbox\] ffmpeg unavailable: .*TOLVO_SKILL_FFMPEG unset/),
  });
  // A folder outside the workspace rejects the promise, whereas one that is missing or no folder
  // gives a result with an error text.
  await expect(shell("echo", { cwd: ".." })).rejects.toThrow("Path escapes matter workspace: ..");
  for (const cwd of ["missing", "sources/Deposition.txt", "sources/Deposition.txt/pages"]) {
    const stderr = `[spawn error: the working folder ${cwd} does not exist]`;
    expect(await shell("echo", { cwd })).toMatchObject({ code: null, stderr });
  }
  // Linux takes no single argument above 128 KiB, so this script of 200,000 characters can't be
  // handed to sh.
  const long = await shell(`echo ${"x".repeat(200_000)}`);
  expect(long.stderr).toContain("write the script to a file");
  const stop = new AbortController();
  const stoppedAtOnce = shell("touch begun", { signal: stop.signal });
  // The first run is stopped after the call but before its program starts; the second gets a
  // signal that has already fired. Neither may create the file.
  stop.abort();
  for (const stopped of [stoppedAtOnce, shell("touch begun", { signal: stop.signal })]) {
    expect(await stopped).toMatchObject({ killedReason: "aborted", jailEnforced: false });
  }
  expect(existsSync(join(root, "begun"))).toBe(false);

  const forged = join(home, "forged");
  mkdirSync(join(forged, ".tolvo"), { recursive: true });
  // A link stands where a protected folder belongs, so the run is refused before anything of this
  // workspace is mounted.
  symlinkSync(join(home, "other matter"), join(forged, "Client Files"));
  expect(await shell("cat 'Client Files/secret.txt'", { root: forged })).toMatchObject(refused);
});

test("a program that fills the disk is stopped, and what it wrote goes", async ({ skip }) => {
  const disk = join(home, "disk");
  mkdirSync(disk);
  // Only a small disk can be filled in a test, and only root can make one.
  if (spawnSync("mount", ["-t", "tmpfs", "-o", "size=64m", "tmpfs", disk]).status !== 0) skip();
  try {
    // Leaves about 63 MB free, so guardDisk keeps half of that, about 31 MB, which is far above
    // the floor of 2 % (1.3 MB). Nine files of 6 MB come to 54 MB and must cross it.
    writeFileSync(join(disk, "evidence.mp4"), new Uint8Array(4e6));
    mkdirSync(join(disk, "Drafts"));
    // Covers a new tree with many files and a new file in a folder that was there before. The
    // first must go as a whole, while of the second only the file may.
    const small =
      "mkdir -p many/deep; i=0; while [ $i -lt 600 ]; do echo x > many/deep/$i; i=$((i+1)); done; echo x > Drafts/new";
    // The pauses give the guard, which looks every 100 ms, time to notice between two files. The
    // long sleep at the end keeps the program from ending by itself.
    const fill = `${small}; for n in 1 2 3 4 5 6 7 8 9; do head -c 6000000 /dev/zero > $n; sleep 0.1; done; sleep 30`;
    const result = await shell(fill, { root: disk });
    expect(result).toMatchObject({ code: null, killedReason: "output-limit" });
    expect(result.stderr).toContain("filling the disk. What it had written was removed.");
    expect(readdirSync(disk).filter((name) => /^[1-9]$|many/.test(name))).toEqual([]);
    expect(readdirSync(join(disk, "Drafts"))).toEqual([]);
    // Was there before the run, so the clearing up must not touch it.
    expect(existsSync(join(disk, "evidence.mp4"))).toBe(true);
    // Writes until no space is left. What is free then lies below the floor, and the next program
    // must not even start.
    spawnSync("dd", ["if=/dev/zero", `of=${disk}/full`, "bs=1M"]);
    expect(await shell("echo", { root: disk })).toMatchObject({
      code: null,
      stderr: expect.stringContaining("nearly full"),
    });
  } finally {
    // Also after a failed check, or the mounted disk would outlive the test.
    spawnSync("umount", [disk]);
  }
});

function commandLines(): string[] {
  // Read outside the jail, where /proc shows the processes of the whole computer. Entries that are
  // not numbers are no processes.
  return readdirSync("/proc").flatMap((entry) => {
    if (!/^\d+$/.test(entry)) return [];
    try {
      return readFileSync(`/proc/${entry}/cmdline`, "utf8");
    } catch {
      return []; // It has ended meanwhile.
    }
  });
}
