/*
 * Puts a body into the site's frame and sends it, or sends the browser elsewhere. Both finish the
 * response and forbid caching, because what they answer can depend on who is signed in.
 */
import type { Exchange } from "../http";
import type { Markup } from "./html";
import { page } from "./pages";
import type { Person } from "./people";

export function sendPage(
  { response }: Exchange,
  title: string,
  body: Markup,
  { person, status = 200 }: { person?: Person; status?: number } = {},
): void {
  response.writeHead(status, { "content-type": "text/html; charset=utf-8", "cache-control": "no-store" });
  response.end(page(title, body, person).text);
}

export function redirect({ response }: Exchange, location: string): void {
  response.writeHead(302, { location, "cache-control": "no-store" }).end();
}
