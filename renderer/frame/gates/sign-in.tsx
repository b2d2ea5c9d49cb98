/** The sign-in screen; the sign-in itself happens in the user's browser. */
import { useState } from "react";
import { reportError } from "../../kit/report";
import { BrandLogo } from "../../platform/brand";
import { useAuth } from "../../platform/session/auth";
import { siteName } from "../../platform/web";

/**
 * Each sentence also serves as its list key, so no two may be the same.
 */
const SIGN_IN_POINTS = [
  "Reads the whole file",
  "Drafts real work product in your house style",
  "Cites every fact to the page",
];

/**
 * The notice comes from the caller and takes the place of the “Continue in your browser” text, but
 * not of a failure to open the browser.
 */
export function SignIn({ notice }: { notice?: string | null }) {
  const { signIn } = useAuth();
  // Undefined until the first click, which leaves the status line to the notice or empty.
  const [browser, setBrowser] = useState<"opened" | "failed">();
  // The order decides: a failure first, then a notice that is not empty, then the hint to go on in
  // the browser. With a notice present, a click that succeeds therefore changes nothing in this
  // line.
  const status =
    browser === "failed"
      ? "Your browser didn’t open. Please try again."
      : notice || (browser && "Continue in your browser. This window opens as soon as you are signed in.");
  // Assumes success at once and corrects itself if signIn rejects. The button is never disabled,
  // so a person who closed the browser page can start again; a new click also replaces the failure
  // message while it tries.
  const start = () => {
    setBrowser("opened");
    signIn().catch((error) => {
      setBrowser("failed");
      reportError("auth-sign-in", error, undefined, { message: true });
    });
  };
  return (
    <div className="grid h-dvh grid-rows-[1fr_auto] overflow-y-auto bg-action-press text-on-action">
      <main className="grid w-full max-w-xl place-content-center justify-items-start gap-6 justify-self-center p-8">
        <BrandLogo />
        <h1 className="text-figure leading-9 font-semibold tracking-[-0.015em] text-balance">
          A legal AI that works on your matter the way a great associate would.
        </h1>
        <ul className="grid gap-3 text-read">
          {SIGN_IN_POINTS.map((point) => (
            <li key={point} className="flex items-center gap-3 opacity-90">
              <span aria-hidden="true" className="h-0.5 w-5 bg-accent" />
              {point}
            </li>
          ))}
        </ul>
        <button
          type="button"
          onClick={start}
          className="mt-2 h-11 w-full max-w-[320px] rounded-control bg-surface font-semibold text-ink transition-colors duration-(--fast) hover:bg-action-soft"
        >
          Sign in
        </button>
        <p role="status" className="min-h-5 text-ui opacity-90">
          {status}
        </p>
      </main>
      <footer className="pb-8 text-center font-mono text-stamp tracking-[0.2em] uppercase opacity-60">
        {siteName()}
      </footer>
    </div>
  );
}
