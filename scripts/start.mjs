/** `npm start`: sets up what is missing, builds what changed, then hands over to the launcher. */
import { fork } from "node:child_process";
import { fileURLToPath } from "node:url";

const root = fileURLToPath(new URL("..", import.meta.url));
const args = process.argv.slice(2);

/** @param {string[]} hooks @param {import("node:child_process").StdioOptions} stdio */
function begin(hooks, stdio) {
  const execArgv = hooks.flatMap((name) => ["--require", `${root}local/${name}.cjs`]);
  // The arguments only tell whoever lists the running programs to which start one belongs.
  return fork(`${root}local/program-to-come.cjs`, args, { cwd: root, execArgv, stdio });
}

// Node takes as long to begin as everything below, so the programs of this start begin first.
const programs = {
  desktop: begin(["for-built-programs", "end-with-parent", "shell/hook"], ["ignore", "inherit", "pipe", "ipc"]),
  services: begin(["for-built-programs"], ["inherit", "inherit", "inherit", "ipc"]),
};
const { installOfficePrograms, setUp } = await import("./set-up.mjs");
setUp();
installOfficePrograms();
const { buildChanged } = await import("./changed-targets.mjs");
await buildChanged();
// Named by a variable, because the type check runs without a build.
const launcher = "../out/local/launch.js";
const { launch } = await import(launcher);
await launch(args, programs);
