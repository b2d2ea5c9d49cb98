/** Opens addresses outside the application. */
import { shell } from "electron";
import { isDevelopmentBuild } from "../../shared/services";

/** Whom the next browser sign-in of a development start lets in without anybody at the browser. */
let nextPerson = isDevelopmentBuild ? process.env.TOLVO_SIGN_IN : undefined;

/** Opens the web site's sign-in page in the system's browser. */
export async function openSignInPage(address: string): Promise<void> {
  if (!isDevelopmentBuild || !nextPerson) return shell.openExternal(address);
  const url = new URL(address);
  url.searchParams.set("as", nextPerson);
  nextPerson = undefined;
  // The local web site leads on to the application's callback, as it does for a browser.
  const response = await fetch(url);
  if (!response.ok) throw new Error(`The local web site did not sign in: ${(await response.text()).slice(0, 200)}`);
}
