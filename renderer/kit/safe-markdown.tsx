/**
 * Shows formatted text that nobody in the firm wrote, without letting it load anything, run anything or lead the window
 * away.
 */
import type { Nodes, Root } from "mdast";
import { fromMarkdown } from "mdast-util-from-markdown";
import { gfmFromMarkdown } from "mdast-util-gfm";
import { gfm } from "micromark-extension-gfm";
import { memo, type ReactNode, useMemo } from "react";
import Markdown, { type Components, defaultUrlTransform, type ExtraProps, type Options } from "react-markdown";
import { isUnreadableMarkdown } from "../../shared/chats/markdown-limits";
import { APP_LINK_SCHEME, isAppMintedImageSrc, isExternalHttpHref, isNavigableHref, pageOrigin } from "./addresses";
import { LINK } from "./buttons";
import { errName } from "./errors";
import { reportCaught } from "./report";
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

/** Formatted text as it was read, for those who change it before it is drawn. */
export type ReadMarkdown = { root: Root; text: string; isPlain?: true };

/** One tilde means "about": "~$500". */
const READING = {
  extensions: [gfm({ singleTilde: false })],
  mdastExtensions: [gfmFromMarkdown(), { transforms: [withLineBreaks] }],
};

/** The cell of a table has no other way to a second line than "<br>". No other tag means anything here. */
function withLineBreaks(tree: { children: Nodes[] }): void {
  tree.children.forEach((node, at) => {
    if (node.type === "html" && /^<br\s*\/?>$/i.test(node.value)) tree.children[at] = { type: "break" };
    else if ("children" in node) withLineBreaks(node);
  });
}

export function readMarkdown(text: string): ReadMarkdown {
  if (!isUnreadableMarkdown(text)) {
    try {
      return { text, root: fromMarkdown(text, READING) };
    } catch (error) {
      reportCaught("markdown", errName(error));
    }
  }
  const paragraph = { type: "paragraph" as const, children: [{ type: "text" as const, value: text }] };
  return { text, root: { type: "root", children: [paragraph] }, isPlain: true };
}

/** Has the text drawn as it was read, and not read once more. */
const asRead = (root: Root): Options["remarkPlugins"] => [
  function given() {
    this.parser = () => root;
  },
];

type Drawn = Pick<NonNullable<ExtraProps["node"]>, "children">;

/** No line ends between a section sign and its number. */
function tieSigns({ children }: Drawn): void {
  for (const child of children) {
    if (child.type === "text") child.value = child.value.replace(/(?<=[§¶])\s/g, "\u00a0");
    else if (child.type === "element" && child.tagName !== "code") tieSigns(child);
  }
}
const REHYPE_PLUGINS: Options["rehypePlugins"] = [() => tieSigns];

const PlainWords = ({ children }: { children?: ReactNode }) => (
  <p className="break-words whitespace-pre-wrap">{children}</p>
);

type SafeMarkdownProps = {
  children: string | ReadMarkdown;
  components?: Components;
  renderAppLink?: (href: string, children: ReactNode) => ReactNode;
};

/**
 * Renders markdown that nobody in the firm wrote. It cannot move the window, load anything from
 * outside or bring active content; the application's own links go to `renderAppLink`.
 */
export const SafeMarkdown = memo(function SafeMarkdown({ children, components, renderAppLink }: SafeMarkdownProps) {
  const { text, root, isPlain } = useMemo(
    () => (typeof children === "string" ? readMarkdown(children) : children),
    [children],
  );
  const guarded = useMemo<Components>(
    () => ({
      ...components,
      ...(isPlain && { p: PlainWords }),
      a: ({ href, children }) => {
        const own = href?.startsWith(APP_LINK_SCHEME) ? renderAppLink?.(href, children) : undefined;
        if (own !== undefined && own !== null) return own;
        return isNavigableHref(href) ? <OutsideLink href={href}>{children}</OutsideLink> : children;
      },
      img: ({ src, alt }) => <InertImage src={src} alt={alt} />,
    }),
    [components, renderAppLink, isPlain],
  );
  return (
    <SectionErrorBoundary quiet section="markdown" fallback={<PlainWords>{text}</PlainWords>}>
      <Markdown
        remarkPlugins={asRead(root)}
        rehypePlugins={REHYPE_PLUGINS}
        urlTransform={keepOwnAddresses}
        disallowedElements={BLOCKED_MARKDOWN_ELEMENTS}
        unwrapDisallowed
        components={guarded}
      />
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
