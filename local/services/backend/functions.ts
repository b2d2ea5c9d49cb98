/** The server functions by their wire names, with what they declare about themselves. */
import type { Validator } from "./validation";

export type FunctionKind = "query" | "mutation" | "action";

type Forms = { args: Validator; returns: Validator | null };

export type ServerFunction = {
  name: string;
  kind: FunctionKind;
  /** Callable by clients; the others only by server functions and the scheduler. */
  isPublic: boolean;
  /** What it may be given, and may answer. */
  forms(): Forms;
  /** Takes the list of arguments and gives the result, both as JSON text. */
  invoke(argsText: string): Promise<string>;
};

/** Modules by path inside the functions' folder: "chats" or "./intake/clientRead.ts". */
export type Modules = Record<string, object>;

/** What the official API hangs on a registered function. */
type Registered = {
  isPublic?: boolean;
  isQuery?: boolean;
  isMutation?: boolean;
  isAction?: boolean;
  exportArgs(): string;
  exportReturns(): string;
  invokeQuery(args: string): Promise<string>;
  invokeMutation(args: string): Promise<string>;
  invokeAction(requestId: string, args: string): Promise<string>;
};

export function readFunctions(modules: Modules): Map<string, ServerFunction> {
  const functions = new Map<string, ServerFunction>();
  for (const [path, module] of Object.entries(modules)) {
    const moduleName = path.replace(/^\.\//, "").replace(/\.[jt]s$/, "");
    for (const [exportName, value] of Object.entries(module)) {
      if (!isRegistered(value)) continue;
      const name = `${moduleName}:${exportName}`;
      functions.set(name, describe(name, value));
    }
  }
  return functions;
}

function isRegistered(value: unknown): value is Registered {
  return typeof value === "function" && "exportArgs" in value;
}

function describe(name: string, registered: Registered): ServerFunction {
  let read: Forms | undefined;
  const common = {
    name,
    isPublic: registered.isPublic === true,
    /** Read at the first call: nobody should wait at the start for those of all functions. */
    forms() {
      read ??= { args: JSON.parse(registered.exportArgs()), returns: JSON.parse(registered.exportReturns()) };
      return read;
    },
  };
  if (registered.isQuery) return { ...common, kind: "query", invoke: (args) => registered.invokeQuery(args) };
  if (registered.isMutation) return { ...common, kind: "mutation", invoke: (args) => registered.invokeMutation(args) };
  return { ...common, kind: "action", invoke: (args) => registered.invokeAction("", args) };
}
