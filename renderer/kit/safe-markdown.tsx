/**
 * Shows formatted text that nobody in the firm wrote, without letting it load anything, run anything or lead the window
 * away.
 */
import { memo, type ReactNode, useMemo } from "react";
import Markdown, { type Components, defaultUrlTransform, type Options } from "react-markdown";
import remarkGfm from "remark-gfm";
import { isUnreadableMarkdown } from "../../shared/markdown-limits";
import { APP_LINK_SCHEME, isAppMintedImageSrc, isExternalHttpHref, isNavigableHref, pageOrigin } from "./addresses";
import { LINK } from "./buttons";
import { SectionErrorBoundary } from "./section-boundary";

const BLOCKED_MARKDOWN_ELEMENTS = [
  "iframe",
  "frame",
  "object",
  "embed",
  "video",
  "audio",
  "source",
  "track",
  "picture",
  "script",
  "style",
  "link",
  "meta",
  "base",
  "form",
  "input",
  "button",
  "textarea",
  "select",
];

/** One tilde means "about": "~$500". */
const PLUGINS: Options["remarkPlugins"] = [[remarkGfm, { singleTilde: false }]];

type SafeMarkdownProps = {
  children: string;
  components?: Components;
  renderAppLink?: (href: string, children: ReactNode) => ReactNode;
};

/**
 * Renders markdown that nobody in the firm wrote. It cannot move the window, load anything from
 * outside or bring active content; the application's own links go to `renderAppLink`.
 */
export const SafeMarkdown = memo(function SafeMarkdown({ children, components, renderAppLink }: SafeMarkdownProps) {
  const guarded = useMemo<Components>(
    () => ({
      ...components,
      a: ({ href, children }) => {
        const own = href?.startsWith(APP_LINK_SCHEME) ? renderAppLink?.(href, children) : undefined;
        if (own !== undefined && own !== null) return own;
        return isNavigableHref(href) ? <OutsideLink href={href}>{children}</OutsideLink> : children;
      },
      img: ({ src, alt }) => <InertImage src={src} alt={alt} />,
    }),
    [components, renderAppLink],
  );
  const plain = <p className="break-words whitespace-pre-wrap">{children}</p>;
  if (isUnreadableMarkdown(children)) return plain;
  return (
    <SectionErrorBoundary quiet section="markdown" fallback={plain}>
      <Markdown
        remarkPlugins={PLUGINS}
        urlTransform={keepOwnAddresses}
        disallowedElements={BLOCKED_MARKDOWN_ELEMENTS}
        unwrapDisallowed
        components={guarded}
      >
        {children}
      </Markdown>
    </SectionErrorBoundary>
  );
});

function keepOwnAddresses(address: string): string {
  const isOwn = address.startsWith(APP_LINK_SCHEME) || /^(blob:|data:image\/)/i.test(address);
  return isOwn ? address : defaultUrlTransform(address);
}

/** Leads out of the window: the system's browser opens it. */
export const OutsideLink = ({ href, children }: { href: string; children: ReactNode }) => (
  <a href={href} target="_blank" rel="noopener noreferrer" data-tip={href} className={LINK}>
    {children}
  </a>
);

/** A picture that the application made; of any other only what it is and where it would come from. */
export function InertImage({ src, alt }: { src?: unknown; alt?: string }) {
  const address = typeof src === "string" ? src : "";
  if (isAppMintedImageSrc(address, pageOrigin())) {
    return <img src={address} alt={alt ?? ""} loading="lazy" referrerPolicy="no-referrer" />;
  }
  const shown = address.trim();
  return (
    <span>
      [{alt?.trim() || "image"}
      {shown && (
        <>
          : <span className="font-mono text-[0.85em] break-all">{shown}</span>
        </>
      )}
      {isExternalHttpHref(shown) && (
        <>
          {" — "}
          <OutsideLink href={shown}>open</OutsideLink>
        </>
      )}
      ]
    </span>
  );
}

const Heading2 = ({ children }: { children?: ReactNode }) => (
  <h2 className="mt-6 mb-2 text-[15px] font-semibold text-ink first:mt-0">{children}</h2>
);
const Heading3 = ({ children }: { children?: ReactNode }) => (
  <h3 className="mt-5 mb-1 font-semibold text-ink first:mt-0">{children}</h3>
);

const PROSE: Components = {
  h1: Heading2,
  h2: Heading2,
  h3: Heading3,
  h4: Heading3,
  p: ({ children }) => <p className="mt-3 first:mt-0">{children}</p>,
  ul: ({ children }) => <ul className="mt-3 list-disc space-y-1.5 pl-5">{children}</ul>,
  ol: ({ children }) => <ol className="mt-3 list-decimal space-y-1.5 pl-5">{children}</ol>,
  strong: ({ children }) => <strong className="font-semibold text-ink">{children}</strong>,
};

/** Reading prose: terms, notes, descriptions. */
export const Prose = ({ children }: { children: string }) => (
  <div className="text-[14px] leading-[1.7] text-soft [&_:is(td,th)]:border-b [&_:is(td,th)]:border-line [&_:is(td,th)]:py-1.5 [&_:is(td,th)]:pr-4 [&_:is(td,th)]:text-start [&_:is(td,th)]:align-top [&_table]:mt-3">
    <SafeMarkdown components={PROSE}>{children}</SafeMarkdown>
  </div>
);
