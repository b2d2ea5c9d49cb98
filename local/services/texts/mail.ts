const SHOWN_HEADERS = ["From", "To", "Cc", "Date", "Subject"];

/** An e-mail as text: its headers a line each, an empty line, then its words. Attachments are left out. */
export function mailText(bytes: Uint8Array): string {
  // Latin-1 keeps every byte as one character until the part says how to read them.
  const mail = parsePart(new TextDecoder("latin1").decode(bytes));
  const headers = SHOWN_HEADERS.flatMap((name) => {
    const value = mail.headers.get(name.toLowerCase());
    return value ? [`${name}: ${decodeWords(value)}`] : [];
  });
  return `${headers.join("\n")}\n\n${findText(mail) ?? ""}`;
}

type Part = { headers: Map<string, string>; body: string };

function parsePart(source: string): Part {
  const [head = "", ...rest] = source.split(/\r?\n\r?\n/);
  const lines = head.replace(/\r?\n[ \t]+/g, " ").split(/\r?\n/);
  const headers = lines.map((line): [string, string] => {
    const colon = line.indexOf(":");
    return [line.slice(0, colon).toLowerCase(), line.slice(colon + 1).trim()];
  });
  return { headers: new Map(headers), body: rest.join("\n\n") };
}

function findText({ headers, body }: Part): string | undefined {
  const type = headers.get("content-type") ?? "text/plain";
  const boundary = /boundary="?([^";]+)/i.exec(type)?.[1];
  if (boundary) {
    const parts = body
      .split(`--${boundary}`)
      .slice(1, -1)
      .map((part) => parsePart(part.replace(/^\r?\n/, "")));
    const isPlain = (part: Part) => /^text\/plain/i.test(part.headers.get("content-type") ?? "text/plain");
    return [...parts.filter(isPlain), ...parts].map(findText).find((text) => text !== undefined);
  }
  if (!/^text\//i.test(type) || /^attachment/i.test(headers.get("content-disposition") ?? "")) return undefined;
  const text = decodeBody(body, headers.get("content-transfer-encoding") ?? "", /charset="?([^";]+)/i.exec(type)?.[1]);
  return /^text\/html/i.test(type) ? text.replace(/<(style|script).*?<\/\1>|<[^>]+>/gis, " ") : text;
}

function decodeBody(body: string, encoding: string, charset = "utf-8"): string {
  const bytes = /base64/i.test(encoding)
    ? Buffer.from(body, "base64")
    : Buffer.from(/quoted-printable/i.test(encoding) ? decodeQuoted(body.replace(/=\r?\n/g, "")) : body, "latin1");
  return decode(bytes, charset);
}

function decodeQuoted(text: string): string {
  return text.replace(/=([\dA-F]{2})/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16)));
}

/** Header words outside ASCII, such as `=?utf-8?Q?M=C3=BCller?=`. */
function decodeWords(value: string): string {
  return value.replace(/=\?([^?]+)\?([BQ])\?([^?]*)\?=(\s+(?==\?))?/gi, (_, charset, kind, words) =>
    decode(Buffer.from(/b/i.test(kind) ? atob(words) : decodeQuoted(words.replaceAll("_", " ")), "latin1"), charset),
  );
}

function decode(bytes: Uint8Array, charset: string): string {
  try {
    return new TextDecoder(charset).decode(bytes);
  } catch {
    return new TextDecoder().decode(bytes);
  }
}
