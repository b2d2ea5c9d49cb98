/* eslint-disable */
/**
 * Generated `api` utility.
 *
 * THIS CODE IS AUTOMATICALLY GENERATED.
 *
 * To regenerate, run `npx convex dev`.
 * @module
 */

import type {
  ApiFromModules,
  FilterApi,
  FunctionReference,
} from "convex/server";
import type * as access from "../access.js";
import type * as chats from "../chats.js";
import type * as clientPolicy from "../clientPolicy.js";
import type * as firmLocations from "../firmLocations.js";
import type * as joinRequests from "../joinRequests.js";
import type * as legal from "../legal.js";
import type * as lib_audit from "../lib/audit.js";
import type * as lib_caller from "../lib/caller.js";
import type * as lib_chatSummary from "../lib/chatSummary.js";
import type * as lib_errors from "../lib/errors.js";
import type * as lib_favorites from "../lib/favorites.js";
import type * as lib_filesRead from "../lib/filesRead.js";
import type * as lib_offices from "../lib/offices.js";
import type * as lib_patch from "../lib/patch.js";
import type * as lib_paths from "../lib/paths.js";
import type * as lib_people from "../lib/people.js";
import type * as lib_services from "../lib/services.js";
import type * as lib_siteBriefs from "../lib/siteBriefs.js";
import type * as lib_storage from "../lib/storage.js";
import type * as lib_turns from "../lib/turns.js";
import type * as organizationMembers from "../organizationMembers.js";
import type * as organizations from "../organizations.js";
import type * as schema_chats from "../schema/chats.js";
import type * as schema_documents from "../schema/documents.js";
import type * as schema_fields from "../schema/fields.js";
import type * as schema_matters from "../schema/matters.js";
import type * as schema_parties from "../schema/parties.js";
import type * as schema_people from "../schema/people.js";
import type * as schema_research from "../schema/research.js";
import type * as seed from "../seed.js";
import type * as storage from "../storage.js";
import type * as threadDriverLock from "../threadDriverLock.js";
import type * as users from "../users.js";
import type * as usersNode from "../usersNode.js";
import type * as workPlaces from "../workPlaces.js";

/**
 * A utility for referencing Convex functions in your app's API.
 *
 * Usage:
 * ```js
 * const myFunctionReference = api.myModule.myFunction;
 * ```
 */
declare const fullApi: ApiFromModules<{
  access: typeof access;
  chats: typeof chats;
  clientPolicy: typeof clientPolicy;
  firmLocations: typeof firmLocations;
  joinRequests: typeof joinRequests;
  legal: typeof legal;
  "lib/audit": typeof lib_audit;
  "lib/caller": typeof lib_caller;
  "lib/chatSummary": typeof lib_chatSummary;
  "lib/errors": typeof lib_errors;
  "lib/favorites": typeof lib_favorites;
  "lib/filesRead": typeof lib_filesRead;
  "lib/offices": typeof lib_offices;
  "lib/patch": typeof lib_patch;
  "lib/paths": typeof lib_paths;
  "lib/people": typeof lib_people;
  "lib/services": typeof lib_services;
  "lib/siteBriefs": typeof lib_siteBriefs;
  "lib/storage": typeof lib_storage;
  "lib/turns": typeof lib_turns;
  organizationMembers: typeof organizationMembers;
  organizations: typeof organizations;
  "schema/chats": typeof schema_chats;
  "schema/documents": typeof schema_documents;
  "schema/fields": typeof schema_fields;
  "schema/matters": typeof schema_matters;
  "schema/parties": typeof schema_parties;
  "schema/people": typeof schema_people;
  "schema/research": typeof schema_research;
  seed: typeof seed;
  storage: typeof storage;
  threadDriverLock: typeof threadDriverLock;
  users: typeof users;
  usersNode: typeof usersNode;
  workPlaces: typeof workPlaces;
}>;
export declare const api: FilterApi<
  typeof fullApi,
  FunctionReference<any, "public">
>;
export declare const internal: FilterApi<
  typeof fullApi,
  FunctionReference<any, "internal">
>;
