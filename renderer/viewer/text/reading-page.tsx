import { type ReactNode, useRef } from "react";
import type { DocumentRecord } from "../document-record";
import { WhitePage } from "../loading-or-failed";
import { type Quoted, useMarkedQuote } from "./use-marked-quote";

export type TextProps = Quoted & { doc: DocumentRecord };

/** A white sheet with running text, on which the cited words are marked. */
export function ReadingPage({ children, ...quoted }: Quoted & { children: ReactNode }) {
  const page = useRef<HTMLDivElement>(null);
  useMarkedQuote(page, true, quoted);
  return (
    <WhitePage>
      <div ref={page} className="mx-auto max-w-[48rem] px-8 py-8">
        {children}
      </div>
    </WhitePage>
  );
}
