/** The database: its tables stand in “schema”, by subject. */
import { defineSchema } from "convex/server";
import { chats, knowledge } from "./schema/chats";
import { documents } from "./schema/documents";
import { matters } from "./schema/matters";
import { parties } from "./schema/parties";
import { people } from "./schema/people";
import { research } from "./schema/research";

/**
 * The subjects are merged into one flat object, so table names must differ across them: a repeated
 * name would silently keep only the later definition.
 */
export default defineSchema({
  ...people,
  ...matters,
  ...parties,
  ...documents,
  ...chats,
  ...knowledge,
  ...research,
});
