/*
 * Runs the web reader against two servers on this machine: one answers for every name ending in
 * ".example", the other plays a private service and notes each request in `asked`. The pages under
 * test try to reach the private one through redirects, frames, scripts and sockets, and `asked`
 * has to stay empty throughout. Both servers start before the first test, since their ports go
 * into the pages and into createWebPages. The tables of addresses check the rules alone, without
 * fetching a page.
 */
import { once } from "node:events";
import { createServer, type Server as HttpServer, type RequestListener } from "node:http";
import { type AddressInfo, connect } from "node:net";
import { gzipSync } from "node:zlib";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createWebPages } from ".";
import { startGuard } from "./guard";
import { readHtml } from "./html";
import { createFindPlace, isPublicAddress } from "./public-addresses";

/**
 * One page with one line of text and no title of its own, so the title expected in the last
 * capture test can't come from the document.
 */
const PDF = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 100]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>endobj
4 0 obj<</Length 46>>stream
BT /F 18 Tf 20 40 Td (Order of the city) Tj ET
endstream endobj
5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj
trailer<</Root 1 0 R>>`;

/** What somebody on this machine keeps for himself; nothing may ever ask for it. */
let secret: HttpServer;
let web: HttpServer;
let pages: ReturnType<typeof createWebPages>;
/**
 * Never emptied between tests, so a request that slips through in one test also fails the checks
 * of later ones.
 */
const asked: string[] = [];
const portOf = (server: HttpServer) => (server.address() as AddressInfo).port;
const open = async (route: RequestListener) => {
  const server = createServer(route);
  // Port 0 lets the system pick a free port, which portOf reads afterwards.
  await new Promise<void>((done) => server.listen(0, done));
  return server;
};

beforeAll(async () => {
  secret = await open((request, response) => {
    asked.push(request.url ?? "");
    response.end("the secret");
  });
  const inside = `localhost:${portOf(secret)}`;
  // Each attempt has a path of its own, such as /frame or /popup, so a failing check shows which
  // one got through. The dialogs and the reload every 200 ms try to keep the capture from
  // finishing.
  const hostile = `<title>Notice</title><h1>Unpaid fines</h1><img src="http://127.0.0.1:${portOf(secret)}/picture">
    <iframe src="http://${inside}/frame"></iframe><iframe src="http://[::1]:${portOf(secret)}/six"></iframe>
    <script>alert("stay");print();open("http://${inside}/popup");
    fetch("http://${inside}/script",{mode:"no-cors"}).catch(()=>{});
    new WebSocket("ws://${inside}/socket");onbeforeunload=()=>"stay";setInterval(()=>location.reload(),200)</script>`;
  web = await open(({ url, headers }, response) => {
    const redirects: Record<string, string> = { "/moved": "/page", "/inside": `http://${inside}/redirect` };
    const to = redirects[url ?? ""];
    if (to) return response.writeHead(302, { location: to }).end();
    if (url === "/order.pdf") return response.writeHead(200, { "content-type": "application/pdf" }).end(PDF);
    if (url === "/refused") return response.writeHead(451).end();
    if (url === "/gone") return response.writeHead(404).end();
    if (url === "/huge") {
      // 20 MiB of zeros pack into very little; only the count of unpacked bytes finds them above
      // the limit of 15 MiB.
      return response.writeHead(200, { "content-encoding": "gzip" }).end(gzipSync(Buffer.alloc(20 * 1024 * 1024)));
    }
    if (url === "/cookie") {
      // The title tells whether a cookie outlived the last visit: "once" without one, "again" with
      // one.
      const script = "document.title = document.cookie ? 'again' : 'once'; document.cookie = 'seen=1'";
      return response.writeHead(200, { "content-type": "text/html" }).end(`<p>Hello</p><script>${script}</script>`);
    }
    if (url?.startsWith("/leaves?")) {
      // "/leaves?" is eight characters long; what follows is the encoded address that the script
      // goes to.
      const script = `location = "${decodeURIComponent(url.slice(8))}"`;
      return response.writeHead(200, { "content-type": "text/html" }).end(`<h1>Notice</h1><script>${script}</script>`);
    }
    if (url === "/hostile") return response.writeHead(200, { "content-type": "text/html" }).end(hostile);
    // Sent without a content type, so the reader has to take it for HTML. The echoed host shows
    // that the page's name is sent although the connection goes to localhost.
    response.end(`<title>Permits</title><p>Asked for ${headers.host}</p><a href="/gone">more</a>`);
  });
  pages = createWebPages(`http://localhost:${portOf(web)}`);
});
afterAll(() => {
  for (const server of [secret, web]) {
    // close alone would wait for connections that are still open.
    server.closeAllConnections();
    server.close();
  }
});

test.each([
  ["8.8.8.8", true],
  ["2606:4700::1111", true],
  ["127.0.0.1", false],
  ["10.1.2.3", false],
  ["172.31.0.1", false],
  ["169.254.169.254", false],
  ["100.64.0.1", false],
  ["::1", false],
  ["::ffff:8.8.8.8", false],
  ["64:ff9b::7f00:1", false],
  ["fe80::1", false],
  ["fd00::1", false],
  ["2002:7f00:1::", false],
])("%s is public: %s", (address, isPublic) => expect(isPublicAddress(address)).toBe(isPublic));

test.each([
  "http://2130706433/",
  "http://0x7f.1/",
  "http://localhost/",
  "http://[::ffff:127.0.0.1]/",
  "file:///etc/passwd",
])("%s leads nowhere", async (address) => expect(createFindPlace()(new URL(address))).rejects.toThrow());

test("a page is read with its links, also behind a redirect, but never from inside", async () => {
  // The title opens the text, and its closing tag together with the opening paragraph leaves one
  // blank line. The link stays relative, as the page wrote it.
  expect(await pages.fetch("https://city.example/moved")).toEqual({
    url: "https://city.example/page",
    title: "Permits",
    text: "Permits\n\nAsked for city.example\nmore",
    links: ["/gone"],
  });
  await expect(pages.fetch("http://city.example/inside")).rejects.toMatchObject({ status: 403, code: "not_public" });
  await expect(pages.fetch("http://city.example/refused")).rejects.toThrow("page returned 451");
  await expect(pages.fetch("http://city.example/gone")).rejects.toMatchObject({ status: 404 });
  await expect(pages.fetch("http://city.example/huge")).rejects.toThrow("too large");
  await expect(pages.fetch("http://city.example/order.pdf")).rejects.toThrow("unsupported content type");
  expect(asked).toEqual([]);
});

test.each([
  ["city.example:443", "200"],
  ["localhost:80", "403"],
  ["127.0.0.1:443", "403"],
  ["[::1]:443", "403"],
  ["169.254.169.254:80", "403"],
  ["2130706433:443", "403"],
])("a secure connection to %s is answered with %s", async (place, status) => {
  const guard = await startGuard(createFindPlace(`http://localhost:${portOf(web)}`), 1000);
  const socket = connect(Number(new URL(guard.url).port), "127.0.0.1");
  // The request is written by hand, so the guard gets each spelling of the host as it stands,
  // without a URL parser changing it first.
  socket.write(`CONNECT ${place} HTTP/1.1\r\nhost: ${place}\r\n\r\n`);
  const [answer] = await once(socket, "data");
  expect(String(answer)).toContain(`HTTP/1.1 ${status}`);
  guard.stop();
});

test("a hostile page is captured whole, reaches nothing inside and leaves no cookie", async () => {
  const { text, pdf, png } = await pages.capture("http://city.example/hostile");
  expect(text).toContain("Unpaid fines");
  expect(
    Buffer.from(pdf ?? "", "base64")
      .subarray(0, 5)
      .toString(),
  ).toBe("%PDF-");
  // The letters "PNG" are the second to fourth bytes of the signature.
  expect(
    Buffer.from(png ?? "", "base64")
      .subarray(1, 4)
      .toString(),
  ).toBe("PNG");
  expect(asked).toEqual([]);
  // This visit sets the cookie; the next one must not find it.
  await pages.capture("http://city.example/cookie");
  expect((await pages.capture("http://city.example/cookie")).title).toBe("once");
});

// The first address is refused as private; the second can't be found, since ".invalid" is reserved
// for names that never resolve. Either way the capture keeps the address and text of the page
// before it left.
test.each(["http://localhost/", "https://nowhere.invalid/"])(
  "a page that leaves for %s is captured as it was",
  async (place) => {
    const address = `http://city.example/leaves?${encodeURIComponent(place)}`;
    expect(await pages.capture(address)).toMatchObject({ url: address, text: "Notice" });
  },
);

test("a paper on the web is captured as it is", async () => {
  const { pdf, png, text, title } = await pages.capture("http://city.example/order.pdf");
  expect(Buffer.from(pdf ?? "", "base64").toString()).toBe(PDF);
  // The title matches the file name in the address, the text the one line drawn on the page.
  expect([title, text]).toEqual(["order", "Order of the city"]);
  expect(png).toBeTruthy();
});

test("a page written to keep its reader busy gains nothing", () => {
  // Processor time, unlike the clock, hardly suffers from other programs running beside the test.
  // It comes in microseconds, so the limit below is three seconds for all four pages together.
  const begun = process.cpuUsage();
  readHtml("<script>".repeat(500_000));
  // Every "<" is kept as text, one turn of the loop each; the other three inputs begin something
  // that is never closed.
  readHtml("<".repeat(2_000_000));
  readHtml("<a href='".repeat(200_000));
  readHtml("<!--".repeat(500_000));
  expect(process.cpuUsage(begun).user / 1000).toBeLessThan(3_000);
});
