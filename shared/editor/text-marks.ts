/** How words of a draft are marked: as the assistant's proposal to add or remove them, or as a cite to the record. */
import { Mark } from "@tiptap/core";
import { readAttribute } from "./json-attribute";

const suggestion = (name: string, excluded: string, tag: string) =>
  Mark.create({
    name,
    // What people type beside a proposal is their own text: it must neither wait for a decision nor go with one.
    inclusive: false,
    excludes: `${name} ${excluded}`,
    addAttributes: () => ({
      suggestionId: { default: null, parseHTML: (element) => readAttribute(element, tag) || null, rendered: false },
      author: { default: "tolvo" },
    }),
    parseHTML: () => [{ tag: `span[${tag}]` }],
    renderHTML: ({ HTMLAttributes, mark }) => ["span", { ...HTMLAttributes, [tag]: mark.attrs.suggestionId ?? "" }, 0],
  });

/** Text that the assistant proposes to add. */
export const SuggestionInsert = suggestion("suggestionInsert", "suggestionDelete", "data-suggestion-insert");
/** Text that the assistant proposes to remove. */
export const SuggestionDelete = suggestion("suggestionDelete", "suggestionInsert", "data-suggestion-delete");

export const isSuggestionMark = ({ type }: { type: { name: string } }): boolean =>
  type.name === SuggestionInsert.name || type.name === SuggestionDelete.name;

/** A record cite, and the passage that it rests on. */
export const Citation = Mark.create({
  name: "citation",
  addAttributes: () => ({
    cite: { default: "", parseHTML: (element) => readAttribute(element, "data-cite") ?? "", rendered: false },
    quote: { default: "", parseHTML: (element) => readAttribute(element, "data-quote") ?? "", rendered: false },
  }),
  parseHTML: () => [{ tag: "span[data-cite]" }],
  renderHTML: ({ HTMLAttributes, mark }) => [
    "span",
    { ...HTMLAttributes, "data-cite": mark.attrs.cite, "data-quote": mark.attrs.quote, class: "tde-cite" },
    0,
  ],
});
