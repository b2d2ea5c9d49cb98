import { expect, test, vi } from "vitest";
import { createSignatureVerifier, type RunProgram } from "./ask-for-signature";
import { classifyCheckFailure, describeUpdaterError, scrubUpdaterMessage } from "./describe-failure";
import { judgeSignature, parseDn, refusalText } from "./judge-signature";

test("a distinguished name is read with its quotes and escapes", () => {
  expect(Object.fromEntries(parseDn('CN="Acme, Inc.",  O = Acme \\2C Co ; L=New  York+C=US'))).toEqual({
    CN: "Acme, Inc.",
    O: "Acme , Co",
    L: "New  York",
    C: "US",
  });
});

test.each([
  ["CN=Acme Tools, O=Acme Tools", "dn"],
  ["Acme Tools", "cn"],
  ["CN=Acme Tools, O=Other", undefined],
])("the publisher %s is matched by %s", (publisher, matchedBy) => {
  const file = "C:\\Temp\\Setup.exe";
  const SignerCertificate = { Subject: "CN=Acme Tools, O=Acme Tools, L=Springfield, C=US" };
  const verdict = judgeSignature({ Status: 0, Path: "C:/Temp/./Setup.exe", SignerCertificate }, [publisher], file);
  expect(verdict).toMatchObject(matchedBy ? { accepted: true, matchedBy } : { accepted: false });
  // The right signature, but of another file.
  expect(judgeSignature({ Status: 0, Path: "C:\\Other.exe", SignerCertificate }, [publisher], file).accepted).toBe(
    false,
  );
});

test("PowerShell is asked twice, and a check without an answer is an error, not a yes", async () => {
  const file = "C:\\Temp\\Setup.exe";
  const report = { Status: 0, Path: file, SignerCertificate: { Subject: "CN=Acme" } };
  const answer = Buffer.from(JSON.stringify(report)).toString("base64");
  const timeout = Object.assign(new Error("killed"), { killed: true });
  const run = vi.fn<RunProgram>((_program, _args, _options, done) => {
    done(timeout, "", "");
    return { stdin: null };
  });
  const reported = vi.fn();
  const verify = createSignatureVerifier({
    run,
    report: reported,
    log: { info: () => {}, warn: () => {} },
    sleep: async () => {},
    env: { SYSTEMROOT: "D:\\Windows", PSModulePath: "C:\\Elsewhere" },
  });
  await expect(verify(["Acme"], file)).rejects.toMatchObject({ code: "ERR_UPDATER_SIGNATURE_CHECK_TIMEOUT" });
  expect(run).toHaveBeenCalledTimes(2);
  const [program, args, options] = run.mock.calls[0] ?? [];
  expect(program).toBe("D:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe");
  expect(args?.join(" ")).not.toContain(file);
  expect(options?.env).toEqual({ SYSTEMROOT: "D:\\Windows", TOLVO_UPDATE_SIGNATURE_FILE: file });

  run.mockImplementation((_program, _args, _options, done) => {
    done(run.mock.calls.length === 3 ? timeout : null, answer, "");
    return { stdin: null };
  });
  expect(await verify(["Acme"], file)).toBeNull();
  expect(reported).toHaveBeenCalledWith("recovered-on-retry", expect.objectContaining({ attempt: "2" }));
  expect(await verify([], file)).toBe("publisherNames: (none configured), raw info: {}");
});

const failure = (message: string, code?: string) => Object.assign(new Error(message), code && { code });

test.each([
  [failure("HttpError: 404 Not Found", "ERR_UPDATER_LATEST_VERSION_NOT_FOUND"), "broken"],
  [failure("HttpError: 500", "ERR_UPDATER_LATEST_VERSION_NOT_FOUND"), "feed-hiccup"],
  [failure("busy", "HTTP_ERROR_429"), "feed-hiccup"],
  [failure("busy", "http_error_429"), "broken"],
  [failure("read ECONNRESET", "HTTP_ERROR_503"), "offline"],
])("%s is %s", (error, kind) => expect(classifyCheckFailure(error)).toBe(kind));

test("what is said of a failure names neither the user nor a signed address", () => {
  const message = String.raw`can't move C:\Users\ann\x.exe, from https://dl.example/x.exe?signature=abc to /home/ann/y`;
  expect(scrubUpdaterMessage(message)).toBe("can't move <path> from https://dl.example/x.exe to <path>");

  const report = { Status: 2, SignerCertificate: { Subject: "CN=Acme Tools, C=US", Thumbprint: "0A1B2C3D4E" } };
  const refusal = refusalText(["CN=Example Maker"], report);
  const wrapped = `New version 0.3.27 is not signed by the application owner: ${refusal}`;
  expect(describeUpdaterError(failure(wrapped, "ERR_UPDATER_INVALID_SIGNATURE"))).toEqual({
    reason: "ERR_UPDATER_INVALID_SIGNATURE",
    message:
      "update 0.3.27 refused: not signed by the application owner status=2 signer=Acme Tools expected=Example Maker thumbprint=0A1B2C3D",
  });
  const lookup =
    "Unable to find latest version, please ensure a production release exists: HttpError: 404, XML: <feed/>";
  expect(describeUpdaterError(failure(lookup, "ERR_UPDATER_LATEST_VERSION_NOT_FOUND")).message).toBe(
    "release lookup failed: HttpError: 404",
  );
});
