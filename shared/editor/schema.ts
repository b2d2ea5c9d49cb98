/**
 * The vocabulary of a court paper: which blocks, marks and attributes it may hold. The window's editors and the
 * backend both build on this one list, so that what one writes the other can read.
 */
import { type Extensions, getSchema } from "@tiptap/core";
import { Table, TableCell, TableHeader, TableRow } from "@tiptap/extension-table";
import { StarterKit } from "@tiptap/starter-kit";
import {
  BlockSuggestion,
  CommonCount,
  CourtPage,
  SectionBoundary,
  TableCaption,
  TextAlign,
  UnlinedTable,
} from "./block-attributes";
import {
  Authorities,
  CheckboxGroup,
  CourtCaption,
  CourtCertificate,
  CourtSignature,
  CourtWherefore,
  FieldGrid,
  Meta,
  PageBreak,
} from "./blocks";
import { Citation, SuggestionDelete, SuggestionInsert } from "./text-marks";
import { LinkText, WordLook, WordText } from "./word-look";
// Whoever reads the steps of a paper has to know these kinds of steps.
import "./record-step";
import "./swap-step";
import "./take-out-step";

export function documentExtensions(options: { citations?: boolean; extra?: Extensions } = {}): Extensions {
  const { citations = true, extra = [] } = options;
  return [
    StarterKit.configure({
      heading: { levels: [1, 2, 3, 4, 5, 6] },
      codeBlock: false,
      code: false,
      horizontalRule: false,
      link: false,
      // An empty paragraph after the last block would be an edit that nobody made, and a blank page behind a signature.
      trailingNode: false,
    }),
    TextAlign,
    SectionBoundary,
    TableCaption,
    UnlinedTable,
    CommonCount,
    PageBreak,
    CourtCaption,
    CourtSignature,
    CourtCertificate,
    CourtWherefore,
    CourtPage,
    Table.configure({ resizable: false }),
    TableRow,
    TableHeader,
    TableCell,
    Meta,
    FieldGrid,
    CheckboxGroup,
    ...(citations ? [Authorities, Citation] : []),
    SuggestionInsert,
    SuggestionDelete,
    BlockSuggestion,
    WordLook,
    WordText,
    LinkText,
    ...extra,
  ];
}

/** For whoever works on drafts without a window. */
export const paperSchema = getSchema(documentExtensions());
