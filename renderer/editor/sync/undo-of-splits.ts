import { ReplaceStep } from "@tiptap/pm/transform";

/**
 * Taking back a split joins the two halves again, and by itself removes whatever somebody else has put between them.
 * With its flag kept, such a step fails instead, and the history passes it over.
 */
ReplaceStep.prototype.invert = function (doc) {
  // @ts-expect-error The flag is left out of the types.
  const isStructural: boolean = this.structure;
  return new ReplaceStep(this.from, this.from + this.slice.size, doc.slice(this.from, this.to), isStructural);
};
