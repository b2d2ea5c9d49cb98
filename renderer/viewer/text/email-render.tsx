/** An e-mail as it reads: its sender, subject and other headers, then the message. */
import { useQuery } from "convex/react";
import { api } from "../../../backend/_generated/api";
import { BodySkeleton } from "../loading-or-failed";
import { FallbackRender } from "../other/fallback-render";
import { ReadingPage, type TextProps } from "./reading-page";
import { RestNotShown } from "./rest-not-shown";

export function EmlRender({ doc, ...quoted }: TextProps) {
  const pages = useQuery(api.documents.getExtractedPages, { documentId: doc._id });
  if (pages === undefined) return <BodySkeleton />;
  // `undefined` above means still loading. Here both null and an empty list count as no text, and
  // only the document's status tells a failed reading from a pending one.
  if (!pages?.length) {
    const isUnreadable = doc.status === "error";
    return (
      <FallbackRender
        doc={doc}
        message={isUnreadable ? "This e-mail can't be read." : "Email body is not yet extracted."}
      />
    );
  }
  // Pages are joined by an empty line, so a first page that holds nothing but headers still ends
  // where `readMessage` looks for the break. A page without text counts as empty.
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
      {pages.at(-1)?.goesOn && <RestNotShown />}
    </ReadingPage>
  );
}

/** The lines before the first empty one name the message, the rest is what it says. */
function readMessage(text: string): { headers: { label: string; value: string }[]; body: string } {
  const end = text.indexOf("\n\n");
  // -1 means there is no empty line, 0 that the text begins with one. In both cases no line can be
  // taken for a header, and the whole text is shown as the message.
  if (end <= 0) return { headers: [], body: text };
  const headers = text
    .slice(0, end)
    .split("\n")
    .flatMap((line) => {
      // Only the first colon parts label from value: "Subject: Re: rent" gives "Subject" and "Re:
      // rent". A line without a colon yields no header.
      const colon = line.indexOf(":");
      return colon < 0 ? [] : [{ label: line.slice(0, colon).trim(), value: line.slice(colon + 1).trim() }];
    });
  return { headers, body: text.slice(end + 2) };
}
