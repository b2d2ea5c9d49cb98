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
import type * as schema_chats from "../schema/chats.js";
import type * as schema_documents from "../schema/documents.js";
import type * as schema_fields from "../schema/fields.js";
import type * as schema_matters from "../schema/matters.js";
import type * as schema_parties from "../schema/parties.js";
import type * as schema_people from "../schema/people.js";
import type * as schema_research from "../schema/research.js";

/**
 * A utility for referencing Convex functions in your app's API.
 *
 * Usage:
 * ```js
 * const myFunctionReference = api.myModule.myFunction;
 * ```
 */
declare const fullApi: ApiFromModules<{
  "schema/chats": typeof schema_chats;
  "schema/documents": typeof schema_documents;
  "schema/fields": typeof schema_fields;
  "schema/matters": typeof schema_matters;
  "schema/parties": typeof schema_parties;
  "schema/people": typeof schema_people;
  "schema/research": typeof schema_research;
}>;
export declare const api: FilterApi<
  typeof fullApi,
  FunctionReference<any, "public">
>;
export declare const internal: FilterApi<
  typeof fullApi,
  FunctionReference<any, "internal">
>;
