/** The “+” button of a matter's message box, and the menu of what can be attached to a question. */
import { FileText, Link, type LucideIcon, NotebookPen, Plus, ScrollText } from "lucide-react";
import { type ReactNode, useState } from "react";
import { MenuSurface, ToolbarIconButton } from "../../kit";
import { useCorpusLite } from "../../platform/matter/lite-docs";

/**
 * Holds whether the menu is open. The menu is mounted only while it is, and the same button opens
 * and closes it.
 */
export function AttachButton({ matterId, onUploadDocs }: { matterId: string; onUploadDocs: () => void }) {
  const [isOpen, setIsOpen] = useState(false);
  // Read here, so the count is at hand before the menu opens. Missing rows count as 0, so the hint
  // then reads “0 in matter”, just as for an empty list.
  const docCount = useCorpusLite(matterId).rows?.length ?? 0;
  const close = () => setIsOpen(false);
  // The menu does not close itself after a choice, so the host's upload is wrapped to close it as
  // well.
  const upload = () => {
    onUploadDocs();
    close();
  };
  return (
    <span className="relative flex">
      <ToolbarIconButton prominence="action" label="Attach" active={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <Plus aria-hidden="true" />
      </ToolbarIconButton>
      {isOpen && <AttachMenu onClose={close} onUploadDocs={upload} docCount={docCount} />}
    </span>
  );
}

/**
 * Keeps no state of its own: whoever renders it must unmount it on onClose, and after an upload
 * too. The disabled rows carry no onClick.
 */
export function AttachMenu(props: { onClose: () => void; onUploadDocs: () => void; docCount: number }) {
  return (
    <MenuSurface aria-label="Attach" onClose={props.onClose} side="above" className="w-72">
      <MenuGroup label="Attach files">
        <MenuRow
          Glyph={FileText}
          label="Upload documents"
          hint={`${props.docCount} in matter`}
          onClick={props.onUploadDocs}
        />
        <MenuRow Glyph={Link} label="Reference document" hint="Coming soon" disabled />
      </MenuGroup>
      <hr className="mx-2.5 my-1 border-line" />
      <MenuGroup label="Manage">
        <MenuRow Glyph={NotebookPen} label="Save Ask as memo" hint="Week 5" disabled />
        <MenuRow Glyph={ScrollText} label="Generate draft" hint="Week 8" disabled />
      </MenuGroup>
    </MenuSurface>
  );
}

/**
 * Shared by group headings and row hints. The capitals come from styling; the text itself stays as
 * written.
 */
const CAPS = "font-mono text-stamp font-medium tracking-[0.04em] text-muted uppercase";

/**
 * The visible heading is hidden from screen readers because aria-label already names the group;
 * otherwise it could be read twice.
 */
const MenuGroup = ({ label, children }: { label: string; children: ReactNode }) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset is no part of a menu
  <div role="group" aria-label={label}>
    <p aria-hidden="true" className={`px-2.5 pt-1.5 pb-1 ${CAPS}`}>
      {label}
    </p>
    {children}
  </div>
);

/**
 * A disabled row can be neither clicked nor focused, and its icon drops text-soft to inherit the
 * button's muted colour.
 */
function MenuRow(props: { Glyph: LucideIcon; label: string; hint?: string; disabled?: boolean; onClick?: () => void }) {
  const { Glyph, disabled } = props;
  return (
    <button
      type="button"
      role="menuitem"
      disabled={disabled}
      onClick={props.onClick}
      className="flex h-9 w-full items-center gap-2.5 rounded-control px-2 text-left outline-none hover:bg-action-soft focus-visible:bg-action-soft disabled:pointer-events-none disabled:text-muted"
    >
      <span className={`grid size-6 place-items-center rounded-control bg-sunken ${disabled ? "" : "text-soft"}`}>
        <Glyph aria-hidden="true" size={14} />
      </span>
      <span className="flex-1">{props.label}</span>
      {props.hint && <span className={CAPS}>{props.hint}</span>}
    </button>
  );
}
