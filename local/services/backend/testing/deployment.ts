/**
 * A deployment as far as the official tool needs one to push to: it takes the code, and loads it with the globals that
 * a deployment has, and none of Node's.
 */
import { execFile } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { basename, dirname, join } from "node:path";
import { json } from "node:stream/consumers";
import { promisify } from "node:util";
import { createContext, runInContext } from "node:vm";
import { createBrotliDecompress } from "node:zlib";
import { build } from "vite";
import type { Modules } from "../functions";
import { newFolder } from "./start";

type Module = { path: string; source: string; environment: "isolate" | "node" };
type Push = { appDefinition: { schema: Module; changedModules: Module[] } };

const NOTHING_CHANGED = { schemaChange: { allocatedComponentIds: {}, schemaIds: {} } };
const NO_COMPONENTS = {
  definitionPath: "",
  componentPath: "",
  args: {},
  childComponents: {},
  httpRoutes: { httpModuleRoutes: null, mounts: [] },
  exports: {},
};

/** What the tool is answered, by the end of the address that it asks. */
const ANSWERS: Record<string, object> = {
  get_config_hashes: { config: { functions: "backend/" }, moduleHashes: [] },
  evaluate_push: NOTHING_CHANGED,
  start_push: {
    environmentVariables: {},
    externalDepsId: null,
    componentDefinitionPackages: {},
    appAuth: [],
    analysis: {},
    app: NO_COMPONENTS,
    ...NOTHING_CHANGED,
  },
  wait_for_schema: { type: "complete" },
  finish_push: { authDiff: { added: [], removed: [] }, definitionDiffs: {}, componentDiffs: {} },
  report_push_completed: {},
};

/** Runs `npx convex deploy` in this folder, and gives what arrived. */
export async function receivePush(project: string): Promise<Push> {
  let push: Push | undefined;
  const server = createServer(async (request, response) => {
    const isPacked = request.headers["content-encoding"] === "br";
    const body = await json(isPacked ? request.pipe(createBrotliDecompress()) : request);
    const task = basename(request.url ?? "");
    if (task === "start_push") push = body as Push;
    response.writeHead(task in ANSWERS ? 200 : 404, { "content-type": "application/json" });
    response.end(JSON.stringify(ANSWERS[task] ?? {}));
  });
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const env = { ...process.env, CONVEX_SELF_HOSTED_URL: address, CONVEX_SELF_HOSTED_ADMIN_KEY: "key" };
  const tool = ["node_modules/convex/bin/main.js", "deploy", "--typecheck", "disable", "--codegen", "disable"];
  try {
    await promisify(execFile)(process.execPath, tool, { cwd: project, env });
  } finally {
    server.close();
  }
  if (!push) throw new Error("The tool pushed nothing.");
  return push;
}

/** The modules that came for a deployment's own engine, by path, loaded with this environment. */
export async function loadPush({ appDefinition }: Push, env: Record<string, string>): Promise<Modules> {
  const pushed = [appDefinition.schema, ...appDefinition.changedModules].filter((one) => one.environment === "isolate");
  const folder = newFolder();
  for (const { path, source } of pushed) {
    mkdirSync(join(folder, dirname(path)), { recursive: true });
    writeFileSync(join(folder, path), source);
  }
  const paths = pushed.map(({ path }) => path).filter((path) => !path.startsWith("_deps/"));
  const imports = paths.map((path, place) => `import * as module${place} from "./${path}";`);
  const table = paths.map((path, place) => `"${path}": module${place}`);
  writeFileSync(join(folder, "all.js"), `${imports.join("\n")}\nexport default {${table.join(", ")}};`);
  const lib = { entry: join(folder, "all.js"), name: "pushed", formats: ["iife" as const] };
  const built = await build({ configFile: false, logLevel: "silent", build: { write: false, minify: false, lib } });
  const { output } = (built as { output: { code: string }[] }[])[0] ?? {};
  const engine = createContext(deploymentGlobals(env));
  runInContext(output?.[0]?.code ?? "", engine);
  return (engine as { pushed: Modules }).pushed;
}

/** Beside the language itself; all of it is the web's. */
const WEB_GLOBALS = `console crypto fetch Headers Request Response FormData Blob URL URLSearchParams TextEncoder
  TextDecoder atob btoa structuredClone AbortController AbortSignal Event EventTarget ReadableStream TransformStream
  WritableStream setTimeout clearTimeout`.split(/\s+/);

function deploymentGlobals(env: Record<string, string>): object {
  const here = globalThis as unknown as Record<string, unknown>;
  // The backend that runs the functions answers them through `Convex`.
  return { process: { env }, ...Object.fromEntries([...WEB_GLOBALS, "Convex"].map((name) => [name, here[name]])) };
}
