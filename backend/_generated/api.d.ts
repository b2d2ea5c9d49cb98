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
import type * as audit from "../audit.js";
import type * as avSpeakers from "../avSpeakers.js";
import type * as beta from "../beta.js";
import type * as chatExport from "../chatExport.js";
import type * as chats from "../chats.js";
import type * as citationReport from "../citationReport.js";
import type * as citationStats from "../citationStats.js";
import type * as citationsResearch from "../citationsResearch.js";
import type * as clientLibrary from "../clientLibrary.js";
import type * as clientPolicy from "../clientPolicy.js";
import type * as clients from "../clients.js";
import type * as companySites from "../companySites.js";
import type * as conflicts from "../conflicts.js";
import type * as corpusCiteChecks from "../corpusCiteChecks.js";
import type * as courtPreferences from "../courtPreferences.js";
import type * as docQuality from "../docQuality.js";
import type * as documentSets from "../documentSets.js";
import type * as documents from "../documents.js";
import type * as engagementLetters from "../engagementLetters.js";
import type * as extractionAudio from "../extractionAudio.js";
import type * as featureRequests from "../featureRequests.js";
import type * as feeArrangements from "../feeArrangements.js";
import type * as feedback from "../feedback.js";
import type * as filingForms from "../filingForms.js";
import type * as filingForum from "../filingForum.js";
import type * as firmLocations from "../firmLocations.js";
import type * as firmSkills from "../firmSkills.js";
import type * as home from "../home.js";
import type * as ingest from "../ingest.js";
import type * as ingestProgress from "../ingestProgress.js";
import type * as intake_dedup from "../intake/dedup.js";
import type * as intake_drafts from "../intake/drafts.js";
import type * as intake_matterMap from "../intake/matterMap.js";
import type * as intake_privilege from "../intake/privilege.js";
import type * as intake_provenance from "../intake/provenance.js";
import type * as intake_reviewQueue from "../intake/reviewQueue.js";
import type * as joinRequests from "../joinRequests.js";
import type * as legal from "../legal.js";
import type * as letterhead from "../letterhead.js";
import type * as letterheadNode from "../letterheadNode.js";
import type * as lib_afterIngest from "../lib/afterIngest.js";
import type * as lib_audit from "../lib/audit.js";
import type * as lib_caller from "../lib/caller.js";
import type * as lib_chatSummary from "../lib/chatSummary.js";
import type * as lib_documents from "../lib/documents.js";
import type * as lib_editorStructures from "../lib/editorStructures.js";
import type * as lib_email from "../lib/email.js";
import type * as lib_erase from "../lib/erase.js";
import type * as lib_errors from "../lib/errors.js";
import type * as lib_favorites from "../lib/favorites.js";
import type * as lib_filesRead from "../lib/filesRead.js";
import type * as lib_gateway from "../lib/gateway.js";
import type * as lib_ingest from "../lib/ingest.js";
import type * as lib_letterheads from "../lib/letterheads.js";
import type * as lib_limitation from "../lib/limitation.js";
import type * as lib_manifest from "../lib/manifest.js";
import type * as lib_matters from "../lib/matters.js";
import type * as lib_months from "../lib/months.js";
import type * as lib_names from "../lib/names.js";
import type * as lib_offices from "../lib/offices.js";
import type * as lib_papers from "../lib/papers.js";
import type * as lib_parties from "../lib/parties.js";
import type * as lib_patch from "../lib/patch.js";
import type * as lib_paths from "../lib/paths.js";
import type * as lib_people from "../lib/people.js";
import type * as lib_platform from "../lib/platform.js";
import type * as lib_reclaim from "../lib/reclaim.js";
import type * as lib_related from "../lib/related.js";
import type * as lib_services from "../lib/services.js";
import type * as lib_siteBriefs from "../lib/siteBriefs.js";
import type * as lib_sites from "../lib/sites.js";
import type * as lib_storage from "../lib/storage.js";
import type * as lib_turns from "../lib/turns.js";
import type * as lib_usage from "../lib/usage.js";
import type * as lib_word from "../lib/word.js";
import type * as lockedPdfs from "../lockedPdfs.js";
import type * as mail from "../mail.js";
import type * as manifests from "../manifests.js";
import type * as matterAgentLock from "../matterAgentLock.js";
import type * as matterAssociations from "../matterAssociations.js";
import type * as matterCalendarEvents from "../matterCalendarEvents.js";
import type * as matterExport from "../matterExport.js";
import type * as matterParties from "../matterParties.js";
import type * as matterPools from "../matterPools.js";
import type * as matterPresence from "../matterPresence.js";
import type * as matterSetup from "../matterSetup.js";
import type * as matterTeam from "../matterTeam.js";
import type * as memories from "../memories.js";
import type * as ocrGate from "../ocrGate.js";
import type * as organizationMembers from "../organizationMembers.js";
import type * as organizations from "../organizations.js";
import type * as papers from "../papers.js";
import type * as parties from "../parties.js";
import type * as partyDocuments from "../partyDocuments.js";
import type * as partyHygiene from "../partyHygiene.js";
import type * as photoMetadata from "../photoMetadata.js";
import type * as playbookEvolution from "../playbookEvolution.js";
import type * as playbooks from "../playbooks.js";
import type * as projectInvites from "../projectInvites.js";
import type * as projectMembers from "../projectMembers.js";
import type * as projects from "../projects.js";
import type * as promptEnhancer from "../promptEnhancer.js";
import type * as pulse from "../pulse.js";
import type * as relatedMattersAgent from "../relatedMattersAgent.js";
import type * as retention from "../retention.js";
import type * as schema_chats from "../schema/chats.js";
import type * as schema_documents from "../schema/documents.js";
import type * as schema_fields from "../schema/fields.js";
import type * as schema_matters from "../schema/matters.js";
import type * as schema_parties from "../schema/parties.js";
import type * as schema_people from "../schema/people.js";
import type * as schema_research from "../schema/research.js";
import type * as seed from "../seed.js";
import type * as signerDetails from "../signerDetails.js";
import type * as siteReader from "../siteReader.js";
import type * as spendLimits from "../spendLimits.js";
import type * as storage from "../storage.js";
import type * as supportAccess from "../supportAccess.js";
import type * as tasks from "../tasks.js";
import type * as teamInvites from "../teamInvites.js";
import type * as threadDriverLock from "../threadDriverLock.js";
import type * as usage from "../usage.js";
import type * as usageBilling from "../usageBilling.js";
import type * as users from "../users.js";
import type * as usersNode from "../usersNode.js";
import type * as voiceGate from "../voiceGate.js";
import type * as workPlaces from "../workPlaces.js";
import type * as workProduct from "../workProduct.js";
import type * as workProductNode from "../workProductNode.js";

/**
 * A utility for referencing Convex functions in your app's API.
 *
 * Usage:
 * ```js
 * const myFunctionReference = api.myModule.myFunction;
 * ```
 */
declare const fullApi: ApiFromModules<{
  /**
   * The keys are module paths below the backend folder without their extension, and each value is
   * the type of the whole module. `ApiFromModules` keeps only exports that are registered Convex
   * functions, so plain helpers drop out. The `access` module exports ordinary functions such as
   * `findRecord` and `requireRecord`, along with types and a constant. Its entry therefore adds
   * nothing that can be called through `api` or `internal`, and other backend code has to import
   * those helpers directly.
   */
  access: typeof access;
  /**
   * The full path is what tells modules of the same name apart: `audit` and `lib/audit` are two
   * entries, reached as `audit` and as `lib.audit`. The import aliases follow suit, with
   * `lib_audit` for the second, since an identifier can't contain a slash.
   */
  audit: typeof audit;
  avSpeakers: typeof avSpeakers;
  beta: typeof beta;
  chatExport: typeof chatExport;
  /**
   * The modules come in through `import type`, which is erased when the code is compiled. A module
   * such as this one can therefore use `api` or `internal` while its own type feeds them, without
   * the two loading each other at run time. The cycle remains for the type checker: where a
   * function's inferred result depends on a reference back into its own module, inference can run
   * in a circle, and an explicit return type on the handler breaks it.
   */
  chats: typeof chats;
  citationReport: typeof citationReport;
  citationStats: typeof citationStats;
  citationsResearch: typeof citationsResearch;
  clientLibrary: typeof clientLibrary;
  clientPolicy: typeof clientPolicy;
  clients: typeof clients;
  companySites: typeof companySites;
  conflicts: typeof conflicts;
  corpusCiteChecks: typeof corpusCiteChecks;
  courtPreferences: typeof courtPreferences;
  docQuality: typeof docQuality;
  documentSets: typeof documentSets;
  /**
   * Three entries end in this name: `documents`, `lib/documents` and `schema/documents`. An import
   * or a reference needs the right folder, because a mix-up between them may only show as a
   * missing member.
   */
  documents: typeof documents;
  engagementLetters: typeof engagementLetters;
  extractionAudio: typeof extractionAudio;
  featureRequests: typeof featureRequests;
  feeArrangements: typeof feeArrangements;
  feedback: typeof feedback;
  filingForms: typeof filingForms;
  filingForum: typeof filingForum;
  firmLocations: typeof firmLocations;
  firmSkills: typeof firmSkills;
  home: typeof home;
  ingest: typeof ingest;
  ingestProgress: typeof ingestProgress;
  "intake/dedup": typeof intake_dedup;
  "intake/drafts": typeof intake_drafts;
  "intake/matterMap": typeof intake_matterMap;
  "intake/privilege": typeof intake_privilege;
  "intake/provenance": typeof intake_provenance;
  "intake/reviewQueue": typeof intake_reviewQueue;
  /**
   * A slash in a key becomes a level of nesting: a function `f` exported from the module under
   * `intake/dedup` would be `intake.dedup.f` on `api` or `internal`, while one from this module
   * would be `joinRequests.f`. Keys with a slash need their quotes, as they are not valid
   * identifiers; the order of the keys has no effect on the resulting type.
   */
  joinRequests: typeof joinRequests;
  legal: typeof legal;
  letterhead: typeof letterhead;
  letterheadNode: typeof letterheadNode;
  "lib/afterIngest": typeof lib_afterIngest;
  "lib/audit": typeof lib_audit;
  "lib/caller": typeof lib_caller;
  "lib/chatSummary": typeof lib_chatSummary;
  "lib/documents": typeof lib_documents;
  "lib/editorStructures": typeof lib_editorStructures;
  "lib/email": typeof lib_email;
  "lib/erase": typeof lib_erase;
  "lib/errors": typeof lib_errors;
  "lib/favorites": typeof lib_favorites;
  "lib/filesRead": typeof lib_filesRead;
  "lib/gateway": typeof lib_gateway;
  "lib/ingest": typeof lib_ingest;
  "lib/letterheads": typeof lib_letterheads;
  "lib/limitation": typeof lib_limitation;
  "lib/manifest": typeof lib_manifest;
  "lib/matters": typeof lib_matters;
  "lib/months": typeof lib_months;
  "lib/names": typeof lib_names;
  "lib/offices": typeof lib_offices;
  "lib/papers": typeof lib_papers;
  "lib/parties": typeof lib_parties;
  "lib/patch": typeof lib_patch;
  "lib/paths": typeof lib_paths;
  "lib/people": typeof lib_people;
  "lib/platform": typeof lib_platform;
  "lib/reclaim": typeof lib_reclaim;
  "lib/related": typeof lib_related;
  "lib/services": typeof lib_services;
  "lib/siteBriefs": typeof lib_siteBriefs;
  "lib/sites": typeof lib_sites;
  "lib/storage": typeof lib_storage;
  "lib/turns": typeof lib_turns;
  "lib/usage": typeof lib_usage;
  "lib/word": typeof lib_word;
  lockedPdfs: typeof lockedPdfs;
  mail: typeof mail;
  manifests: typeof manifests;
  matterAgentLock: typeof matterAgentLock;
  matterAssociations: typeof matterAssociations;
  matterCalendarEvents: typeof matterCalendarEvents;
  matterExport: typeof matterExport;
  matterParties: typeof matterParties;
  matterPools: typeof matterPools;
  matterPresence: typeof matterPresence;
  matterSetup: typeof matterSetup;
  matterTeam: typeof matterTeam;
  memories: typeof memories;
  ocrGate: typeof ocrGate;
  organizationMembers: typeof organizationMembers;
  organizations: typeof organizations;
  papers: typeof papers;
  parties: typeof parties;
  partyDocuments: typeof partyDocuments;
  partyHygiene: typeof partyHygiene;
  photoMetadata: typeof photoMetadata;
  playbookEvolution: typeof playbookEvolution;
  playbooks: typeof playbooks;
  projectInvites: typeof projectInvites;
  projectMembers: typeof projectMembers;
  /**
   * This key names a module, not a table. The `"projects"` in calls such as
   * `ctx.db.query("projects")` comes from the data model, and the two don't depend on each other.
   * Renaming the module changes the path of each function in it, so callers that still hold the
   * old path, including clients already running, no longer find the function; the table and its
   * ids stay as they are.
   */
  projects: typeof projects;
  promptEnhancer: typeof promptEnhancer;
  pulse: typeof pulse;
  relatedMattersAgent: typeof relatedMattersAgent;
  retention: typeof retention;
  "schema/chats": typeof schema_chats;
  "schema/documents": typeof schema_documents;
  "schema/fields": typeof schema_fields;
  "schema/matters": typeof schema_matters;
  "schema/parties": typeof schema_parties;
  "schema/people": typeof schema_people;
  "schema/research": typeof schema_research;
  seed: typeof seed;
  signerDetails: typeof signerDetails;
  siteReader: typeof siteReader;
  spendLimits: typeof spendLimits;
  storage: typeof storage;
  supportAccess: typeof supportAccess;
  tasks: typeof tasks;
  teamInvites: typeof teamInvites;
  threadDriverLock: typeof threadDriverLock;
  usage: typeof usage;
  usageBilling: typeof usageBilling;
  users: typeof users;
  usersNode: typeof usersNode;
  voiceGate: typeof voiceGate;
  workPlaces: typeof workPlaces;
  workProduct: typeof workProduct;
  workProductNode: typeof workProductNode;
}>;
/**
 * Keeps the functions that clients may call, which are those declared with `query`, `mutation` or
 * `action`. The `any` leaves the kind of function open, so that only the visibility decides, and
 * modules with nothing public disappear from the type. The filter checks nobody's rights: whoever
 * reaches the deployment can call a public function with arguments of their choosing, so the
 * function has to settle the caller's rights itself, for instance through `requireRecord` in a
 * mutation or `findRecord` in a query.
 */
export declare const api: FilterApi<
  typeof fullApi,
  FunctionReference<any, "public">
>;
/**
 * The counterpart of `api`, filtered from the same `fullApi`: functions declared with
 * `internalQuery`, `internalMutation` or `internalAction`, which only other Convex functions, the
 * scheduler and cron jobs can run. A function is in one of the two and never in both. Changing a
 * declaration from `query` to `internalQuery` moves it from `api` to `internal`, and code that
 * still names it on `api` stops type-checking. An internal function is not called by a client
 * directly, so the code that calls or schedules it must have settled beforehand what the person
 * may do, and pass on what the function needs to know.
 */
export declare const internal: FilterApi<
  typeof fullApi,
  FunctionReference<any, "internal">
>;
