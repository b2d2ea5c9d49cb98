/** Documents that are words: text files, Markdown, e-mails, and whatever else only its text can be shown of. */
import { useQuery } from "convex/react";
import { type ReactNode, useRef } from "react";
import { api } from "../../../backend/_generated/api";
import { SafeMarkdown } from "../../kit";
import { BodyError, BodySkeleton, WhitePage } from "../body";
import type { DocumentRecord } from "../document-record";
import { FallbackRender } from "../other/fallback-render";
import { useDocumentText } from "./use-document-text";
import { type Quoted, useMarkedQuote } from "./use-marked-quote";
import "./text.css";

type TextProps = Quoted & { doc: DocumentRecord };

export function MarkdownRender({ doc, ...quoted }: TextProps) {
  const text = useDocumentText(doc._id);
  if (text === undefined) return <BodySkeleton />;
  if (text === null) return <BodyError message="Could not load preview." />;
  return (
    <ReadingPage {...quoted}>
      <div className="prose-docx">
        <SafeMarkdown>{text}</SafeMarkdown>
      </div>
    </ReadingPage>
  );
}

export function PlainTextRender({ doc, ...quoted }: TextProps) {
  const text = useDocumentText(doc._id);
  if (text === undefined) return <BodySkeleton />;
  if (text === null) return <BodyError message="Could not load preview." />;
  return (
    <ReadingPage {...quoted}>
      <PlainText>{text}</PlainText>
    </ReadingPage>
  );
}

/** Formats that are made of control codes are shown as what was read from them. */
export function ExtractedTextRender({ doc, ...quoted }: TextProps) {
  const pages = useQuery(api.documents.getExtractedPages, { documentId: doc._id });
  if (!pages) return <BodySkeleton />;
  if (pages.length === 0) return <FallbackRender doc={doc} />;
  return (
    <ReadingPage {...quoted}>
      <p className="text-read break-words whitespace-pre-wrap">{pages.map((page) => page.text ?? "").join("\n\n")}</p>
    </ReadingPage>
  );
}

/** The longest text that is laid out at once; more would hold the window up. */
const MAX_SHOWN = 2_000_000;

function PlainText({ children }: { children: string }) {
  return (
    <>
      <pre className="font-mono text-small break-words whitespace-pre-wrap">{children.slice(0, MAX_SHOWN)}</pre>
      {children.length > MAX_SHOWN && (
        <p className="mt-6 text-ui text-muted">The rest of this long file is not shown. Download it to read on.</p>
      )}
    </>
  );
}

export function EmlRender({ doc, ...quoted }: TextProps) {
  const pages = useQuery(api.documents.getExtractedPages, { documentId: doc._id });
  if (pages === undefined) return <BodySkeleton />;
  if (!pages?.length) {
    const isUnreadable = doc.status === "error";
    return (
      <FallbackRender
        doc={doc}
        message={isUnreadable ? "This e-mail can't be read." : "Email body is not yet extracted."}
      />
    );
  }
  const { headers, body } = readMessage(pages.map((page) => page.text ?? "").join("\n\n"));
  return (
    <ReadingPage {...quoted}>
      {headers.length > 0 && (
        <dl className="mb-6 grid grid-cols-[auto_minmax(0,1fr)] gap-x-6 gap-y-1.5 border-b border-line pb-6 text-ui">
          {headers.map(({ label, value }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: headers may come twice and never change places
            <div key={index} className="contents">
              <dt className="font-mono text-stamp leading-5 font-medium text-muted uppercase">{label}</dt>
              <dd className={`wrap-anywhere ${/^subject$/i.test(label) ? "font-semibold" : ""}`}>{value}</dd>
            </div>
          ))}
        </dl>
      )}
      <p className="text-read break-words whitespace-pre-wrap">{body}</p>
    </ReadingPage>
  );
}

/** The lines before the first empty one name the message, the rest is what it says. */
export function readMessage(text: string): { headers: { label: string; value: string }[]; body: string } {
  const end = text.indexOf("\n\n");
  if (end <= 0) return { headers: [], body: text };
  const headers = text
    .slice(0, end)
    .split("\n")
    .flatMap((line) => {
      const colon = line.indexOf(":");
      return colon < 0 ? [] : [{ label: line.slice(0, colon).trim(), value: line.slice(colon + 1).trim() }];
    });
  return { headers, body: text.slice(end + 2) };
}

function ReadingPage({ children, ...quoted }: Quoted & { children: ReactNode }) {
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
