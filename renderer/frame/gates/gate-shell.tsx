/*
 * Gives the gate screens their common look and their common ways out. GateShell centres a column
 * under the logo, GateText fills it with a heading and paragraphs, and the two links at the end
 * let a person sign out or write to support. None of them keeps state; signing out goes through
 * the session's auth hook and the mail link through openWeb.
 */
import type { ReactNode } from "react";
import { LinkButton, PlainButton, Spinner } from "../../kit";
import { BrandLogo } from "../../platform/brand";
import { useAuth } from "../../platform/session/auth";
import { openWeb, SUPPORT_EMAIL } from "../../platform/web";

/** The frame of every screen between the sign-in and the application. Without content it only waits. */
export function GateShell({ children }: { children?: ReactNode }) {
  // Only null or undefined content brings the spinner. A child that evaluates to false would leave
  // the logo alone on the screen.
  return (
    <main className="grid h-dvh place-items-center overflow-y-auto bg-canvas p-6">
      <div className="grid w-full max-w-sm justify-items-center gap-6 text-center">
        <BrandLogo theme="light" />
        {children ?? (
          <>
            <h1 className="sr-only">Opening Tolvo</h1>
            <Spinner size="lg" />
          </>
        )}
      </div>
    </main>
  );
}

/**
 * The small line above the title is left out when it is missing or empty.
 */
export function GateText({ line, title, children }: { line?: string; title: string; children: ReactNode }) {
  return (
    <div className="grid animate-enter gap-2">
      {line && <p className="font-mono text-stamp font-medium tracking-[0.04em] text-muted uppercase">{line}</p>}
      <h1 className="text-title font-semibold">{title}</h1>
      <div className="grid gap-2 text-soft text-balance">{children}</div>
    </div>
  );
}

export function SignOutLink() {
  const { signOut } = useAuth();
  return (
    <PlainButton className="w-full" onClick={() => void signOut()}>
      Sign out
    </PlainButton>
  );
}

/**
 * Address and label come from the same constant, so they cannot differ.
 */
export const SupportLink = () => (
  <LinkButton onClick={() => openWeb(`mailto:${SUPPORT_EMAIL}`)}>{SUPPORT_EMAIL}</LinkButton>
);
