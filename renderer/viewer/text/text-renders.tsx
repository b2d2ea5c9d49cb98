/** Documents that are words: text files, Markdown, and whatever else only its text can be shown of. */
import { useQuery } from "convex/react";
import { api } from "../../../backend/_generated/api";
import { SafeMarkdown } from "../../kit";
import { BodyError, BodySkeleton } from "../loading-or-failed";
import { FallbackRender } from "../other/fallback-render";
import { ReadingPage, type TextProps } from "./reading-page";
import { RestNotShown } from "./rest-not-shown";
import { useDocumentText } from "./use-document-text";
import "./text.css";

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
      {pages.at(-1)?.goesOn && <RestNotShown />}
    </ReadingPage>
  );
}

/** The longest text that is laid out at once; more would hold the window up. */
const MAX_SHOWN = 2_000_000;

function PlainText({ children }: { children: string }) {
  return (
    <>
      <pre className="font-mono text-small break-words whitespace-pre-wrap">{children.slice(0, MAX_SHOWN)}</pre>
      {children.length > MAX_SHOWN && <RestNotShown />}
    </>
  );
}
