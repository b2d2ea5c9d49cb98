/** An attachment or a draft of the desk beside its chat, read from this computer. */
import { type ReactNode, useState } from "react";
import { baseName } from "../../../shared/file-names";
import {
  errName,
  FileTypeIcon,
  formatSize,
  reportCaught,
  SecondaryButton,
  Spinner,
  Surround,
  useEscapeKey,
  useSlidePane,
  ViewerPane,
  ViewerTitleBar,
} from "../../kit";
import { lazyPart } from "../../platform/pages";
import { usePlatform } from "../../platform/platform";
import { LocalDocActionsButton } from "../../viewer/doc-actions";
import { fileExt } from "../../viewer/file-kinds";
import { GENERATED_PREFIX, TEXT_CAP } from "../../viewer/local-files";
import { type LocalFileState, useLocalFile } from "./use-local-file";

/**
 * Loaded only when a PDF is to be drawn, with PreviewLoading shown in its place until then.
 * PreviewLoading stands further down, which works because a function declaration is hoisted; as a
 * const arrow function it would not exist yet when this line runs.
 */
const PdfCanvasRender = lazyPart(() => import("../../viewer/pdf/pdf-canvas-render"), "PdfCanvasRender", PreviewLoading);
const DocxPreviewRender = lazyPart(
  () => import("../../viewer/word/docx-preview-render"),
  "DocxPreviewRender",
  PreviewLoading,
);

type LocalFile = { organizationId: string; relPath: string };

export function LocalFileViewer({ organizationId, relPath, onClose }: LocalFile & { onClose: () => void }) {
  // Escape and the title bar both call beginClose instead of onClose, so that either way of
  // closing goes through the sliding pane.
  const { open, beginClose } = useSlidePane(onClose, relPath);
  useEscapeKey(beginClose);
  const file = useLocalFile(organizationId, relPath);
  const fileName = baseName(relPath);
  // The path alone decides this: whatever lies under GENERATED_PREFIX is a draft, anything else an
  // attachment. It picks the wording, and only a draft that is present gets the actions button.
  const isDraft = relPath.startsWith(GENERATED_PREFIX);
  return (
    <ViewerPane label="Document viewer" open={open}>
      <ViewerTitleBar
        title={fileName}
        typeLabel={fileName.includes(".") ? fileExt(fileName) : undefined}
        meta={whereLine(isDraft, file)}
        actions={
          isDraft &&
          !file.missing && (
            <LocalDocActionsButton organizationId={organizationId} path={relPath} filename={fileName} size="sm" />
          )
        }
        onClose={beginClose}
      />
      <Surround>
        <LocalFileBody organizationId={organizationId} relPath={relPath} isDraft={isDraft} file={file} />
      </Surround>
    </ViewerPane>
  );
}

/** Nothing of a file that isn't here: it would say that it is. */
function whereLine(isDraft: boolean, { size, missing }: LocalFileState): string | undefined {
  if (missing) return undefined;
  // The size may be unknown while the file is not known to be missing; then the line tells only
  // where it is.
  if (size === undefined) return isDraft ? "Draft · on this computer" : "Attached on this computer";
  return `${formatSize(size)} · ${isDraft ? "Draft · on this computer" : "attached on this computer"}`;
}

/**
 * The order of the checks matters. A missing file comes first, since nothing else about it can be
 * shown; then the kinds without a preview, so that they don't wait for content; then text, which
 * needs no blob; and last the kinds that are drawn from blobUrl.
 */
function LocalFileBody({ file, ...props }: LocalFile & { isDraft: boolean; file: LocalFileState }) {
  const { kind, blobUrl, text, size } = file;
  const fileName = baseName(props.relPath);
  // Turned on when the Word preview or the image reports an error. The next draw then takes the
  // branch of the card with the system button, although the kind itself has a preview.
  const [isUnreadable, setIsUnreadable] = useState(false);
  if (file.missing) {
    return (
      <PreviewCard fileName={fileName}>
        {props.isDraft
          ? "This draft isn’t on this computer — Research drafts live on the computer where Tolvo wrote them."
          : "This file isn’t available on this machine — attachments live on the computer where they were added."}
      </PreviewCard>
    );
  }
  if (kind === "other" || file.heicFallback || isUnreadable) {
    return (
      <PreviewCard fileName={fileName} size={size}>
        This file type can’t be previewed here.
        <OpenInSystem {...props} />
      </PreviewCard>
    );
  }
  if (kind === "text") {
    // Only undefined means that the text is still being read. An empty file has the text "" and is
    // drawn as an empty page, so a plain falsy check would leave it loading.
    if (text === undefined) return <PreviewLoading />;
    return (
      <div className="min-h-0 flex-1 overflow-y-auto rounded-control bg-surface p-6">
        <pre className="font-mono text-ui whitespace-pre-wrap wrap-anywhere">{text}</pre>
        {text.length >= TEXT_CAP && <p className="mt-2 text-muted">… (truncated)</p>}
      </div>
    );
  }
  // From here on each kind needs the blob's address, so one check serves Word, PDF and images.
  if (!blobUrl) return <PreviewLoading />;
  if (kind === "docx") {
    return <DocxPreviewRender src={blobUrl} onError={() => setIsUnreadable(true)} reportIds={{ surface: "desk" }} />;
  }
  if (kind === "pdf") return <PdfCanvasRender src={blobUrl} filename={fileName} />;
  // Whatever kind is left is treated as an image. A new kind needs its own branch above, or it
  // ends up in this img element.
  return (
    <div className="min-h-0 flex-1 overflow-y-auto">
      <img src={blobUrl} alt={fileName} onError={() => setIsUnreadable(true)} className="block w-full" />
    </div>
  );
}

function OpenInSystem({ organizationId, relPath }: LocalFile) {
  const { personalAttachments } = usePlatform();
  const [hasFailed, setHasFailed] = useState(false);
  // An earlier failure is cleared before the next try, so the alert goes away on the press and
  // comes back only if this try fails too.
  const open = () => {
    setHasFailed(false);
    personalAttachments.openInSystemViewer(organizationId, relPath).catch((error) => {
      reportCaught("desk-attach-open", errName(error));
      setHasFailed(true);
    });
  };
  return (
    <>
      <SecondaryButton onClick={open} className="mt-3">
        Open in system viewer
      </SecondaryButton>
      {hasFailed && (
        <p role="alert" className="mt-2 text-danger">
          Couldn't open the file in a system viewer.
        </p>
      )}
    </>
  );
}

/**
 * The size line is left out when the size is undefined, but a size of 0 is still shown, because
 * the check is not for a falsy value.
 */
function PreviewCard(props: { fileName: string; size?: number | undefined; children: ReactNode }) {
  return (
    <div className="m-auto grid w-full max-w-96 justify-items-center rounded-card bg-surface px-12 py-7 text-center text-ui text-muted text-balance">
      <FileTypeIcon filename={props.fileName} size={40} />
      <h3 className="mt-3 font-semibold text-ink wrap-anywhere">{props.fileName}</h3>
      {props.size !== undefined && <p>{formatSize(props.size)}</p>}
      <div className="grid justify-items-center">{props.children}</div>
    </div>
  );
}

function PreviewLoading() {
  return (
    <div role="status" aria-label="Loading" className="grid min-h-0 flex-1 place-items-center">
      <Spinner size="lg" tone="onDark" />
    </div>
  );
}
