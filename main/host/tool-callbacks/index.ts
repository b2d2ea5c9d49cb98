/** The host's side of the assistant's tools: each callback reaches the backend, the gateway or the window for one of them. */
import { join } from "node:path";
import { app } from "electron";
import { api } from "../../../backend/_generated/api";
import { isGeneratedDocPath, WEB_QUARANTINE_DIRNAME } from "../../../shared/workspace-paths";
import { currentSessionOwner, getFreshAccessToken } from "../../account";
import { withBackend } from "../../account/backend";
import { modelBase } from "../../account/endpoints";
import type { gatewayModels } from "../../agent/gateway/gateway-models";
import { courtFormatStore } from "../../legal/court/kept-court-formats";
import { citationDeps, citationReports, citationTransport, researchGateway } from "../../legal/sources";
import { createCorpusManifest } from "../../legal/sources/kept-corpus-manifest";
import { reportCaught, reportError } from "../../shell/report";
import { runInSandbox } from "../../tools/jail/run";
import type { OpinionAnswer } from "../../tools/law/source-answers";
import { parseCorpusManifest } from "../../tools/law/statute-corpora";
import { createPaperRecord } from "../../tools/paper-record";
import { createScan } from "../../tools/reader/quarantined-reader";
import { buildQuarantinedReaderRegistry } from "../../tools/reader/reader-tools";
import type { MatterToolDeps } from "../../tools/registry";
import { createFileSkillApprovalsStore } from "../../tools/skills/approvals";
import { workspaces } from "../../workspace";
import type { RoundTrips } from "../questions-and-permissions";
import type { SessionFacts } from "../session-facts";
import { createCallBackend, NOT_SIGNED_IN } from "./as-user";
import { askUserCallback } from "./ask-user";
import { matterRecordCallbacks, recordCallbacks } from "./records";
import { relatedMatterCallbacks } from "./related-matters";
import { createFetchPage, createSearch, createWebScreen, quarantineFolder, screenLookups } from "./research";

/** Whoever reads a matter's documents needs them all, also those that are not on this computer yet. */
const documentsOf = ({ hydrate, hydrateText, texts }: Partial<MatterToolDeps>) => ({ hydrate, hydrateText, texts });

/** Made once; what it answers holds for one session. */
export function createToolCallbacks({
  askUser,
  createGatewayModel,
}: {
  askUser: RoundTrips["askViaRenderer"];
  createGatewayModel: ReturnType<typeof gatewayModels>;
}): (session: SessionFacts) => Promise<MatterToolDeps> {
  // Shared by the sessions. It binds no user: who is signed in is settled by `withBackend` at each
  // call.
  const call = createCallBackend(withBackend);
  const readManifest = createCorpusManifest(parseCorpusManifest, citationTransport.probe, reportCaught);

  // Throws instead of answering undefined, so that a reader's model call without a token ends with
  // "Not signed in."
  const getToken = async () => {
    const token = await getFreshAccessToken();
    if (!token) throw new Error(NOT_SIGNED_IN.error);
    return token;
  };
  // Keeps one shape for the tool, whatever happens: an opinion, or the same fields as null with an
  // `error`. A failed call is reported and answered, not thrown.
  const readOpinion = async (request: object): Promise<OpinionAnswer> => {
    const nothing = { caseName: null, url: null, clusterId: null, text: null };
    try {
      const answer = await call((client) => client.action(api.citationsResearch.readOpinion, request));
      // Nobody being signed in comes back from `call` as an object with only `error`. The missing
      // `caseName` tells it apart, and the null fields are then filled in.
      return "caseName" in answer ? answer : { ...nothing, ...NOT_SIGNED_IN };
    } catch (error) {
      reportError("agent-read-opinion", error);
      return { ...nothing, error: "Opinion fetch unreachable." };
    }
  };

  // The user is passed as a function, not as a value, because this store outlives a sign-in:
  // whoever is signed in when it asks is the one who counts.
  const skillApprovals = createFileSkillApprovalsStore(
    join(app.getPath("userData"), "skill-approvals.json"),
    () => currentSessionOwner()?.userId,
  );

  // Runs once for each session. What is made in here may hold the session's folder, chat and stop
  // signal; what is made above must not, since sessions share it.
  return async (session) => {
    const { root, routingKey, abortSignal, noteWebAddresses, matterId, model, skills } = session;
    const { roots, docTypes, paperWriters } = workspaces();
    // Awaited before the callbacks are put together, so that `statutes.manifest` can answer at
    // once and gives the same manifest for the whole session.
    const corpora = await readManifest();
    // Without a matter this is empty, and the spread below adds no keys. The id is passed again on
    // its own because the check narrows only that variable, not the field inside `session`.
    const ofMatter = matterId ? matterCallbacks({ ...session, matterId }) : {};
    // The two searches share a gateway and differ in these words: `area` goes into error reports,
    // `label` into the sentence for a refused request, and `unreachable` is the answer when the
    // request itself throws.
    const research = { area: "agent-research", label: "Research", unreachable: "Research source unreachable." };
    const web = { area: "agent-web-search", label: "Search", unreachable: "Web search unreachable." };
    // Spreads go from left to right, so a key named further down replaces the same key of
    // `ofMatter`. Optional groups are spread in under a condition, which leaves the key out
    // altogether instead of setting it to undefined.
    return {
      ...ofMatter,
      ...(skills && { skills, skillApprovals }),
      run: matterId && skills ? docTypes.withAttribution(matterId, skills, runInSandbox) : runInSandbox,
      ...recordCallbacks(session, call, reportError),
      askUser: askUserCallback(session, askUser, reportError),
      quarantine: {
        scan: createScan({
          context: { cwd: root, projectPath: root, projectId: routingKey, abortSignal },
          // Built only when the scan asks for a model. The address is read then too, so a missing
          // address does not keep the session itself from starting.
          createModel: () => createGatewayModel(model, { baseURL: modelBase(), getToken, matterId, effort: "normal" }),
          // The fetchers of the matter's documents are handed over only when the reader is not in
          // its own folder. On a session without a matter they are handed over as undefined, since
          // `ofMatter` is empty.
          createTools: ({ isOwnFolder }) =>
            buildQuarantinedReaderRegistry({ reportCaught, ...(!isOwnFolder && documentsOf(ofMatter)) }),
          enableAnthropicCache: model.startsWith("anthropic/"),
        }),
      },
      research: {
        search: screenLookups(
          createSearch(researchGateway, research, noteWebAddresses),
          createWebScreen(session, call, reportError, { isLookup: true }),
        ),
        lookupCaseCitations: citationTransport.lookupCaseCitations,
        resolveCaseByName: citationTransport.resolveCaseByName,
      },
      readOpinion: { readOpinion },
      webLookup: {
        screen: createWebScreen(session, call, reportError),
        search: createSearch(researchGateway, web, noteWebAddresses),
        fetchPage: createFetchPage(
          researchGateway,
          join(roots.store, WEB_QUARANTINE_DIRNAME, quarantineFolder(routingKey)),
        ),
      },
      statutes: { probe: citationTransport.probe, manifest: () => corpora },
      papers: createPaperRecord({ root, chatId: session.chatId, reportCaught, writers: paperWriters }),
      reportCaught,
    };
  };

  /** What only a matter has: documents to fetch, verdicts to keep, a court, related matters, a calendar. */
  function matterCallbacks(session: SessionFacts & { matterId: string }): Partial<MatterToolDeps> {
    // This takes a session whose matter id is certain, so nothing below has to ask again. As a
    // function declaration it is hoisted, which lets the session function above call it although
    // it stands after the `return`.
    const { matterId, chatId } = session;
    const { documents, turns, textsOf, findOriginals, fetchPaper } = workspaces();
    const hydrateText = documents.makeTextHydrator(matterId);
    // Each source document fetched through this is noted as touched by this chat. Papers that go
    // through `fetchPaper` below do not pass here, so they leave no such note.
    const hydrateSource = documents.makeHydrator(matterId, (documentId) =>
      turns.noteDocumentTouched(matterId, documentId, chatId),
    );
    return {
      // The path alone decides the way: generated papers come from `fetchPaper`, which gets no
      // `options`, and everything else comes from the matter's documents.
      hydrate: (path, options) =>
        isGeneratedDocPath(path) ? fetchPaper(matterId, path) : hydrateSource(path, options),
      hydrateText,
      texts: textsOf(matterId),
      // Without a connection the work goes on with what is here: no program of the assistant's can have changed it.
      originalsOf: (isWanted) =>
        findOriginals(matterId, isWanted).catch((error) => {
          // The empty map keeps its promise to the caller: a lookup finds nothing, and the caller
          // needs no error path of its own. The failure is still reported.
          reportError("record-hash", error);
          return new Map<string, string>();
        }),
      fetchImageRendition: documents.makeImageRenditionFetcher(matterId),
      editorText: documents.makeEditorTextFetcher(matterId),
      citations: citationReports.withStatuteTelemetry(citationDeps(matterId), matterId),
      courtFormat: {
        probe: citationTransport.probe,
        store: courtFormatStore(),
        reportCaught,
        // Null stands for "no preference", and covers three cases: the backend has none, it holds
        // only blanks such as "  ", or nobody is signed in. A call that throws is not caught here
        // and reaches the caller.
        preferredFont: async () => {
          // A refusal is an object, so the check for a string below sorts it out together with
          // null.
          const font = await call((client) => client.query(api.courtPreferences.forMatter, { matterId }));
          return typeof font === "string" && font.trim() ? font : null;
        },
      },
      relatedMatters: relatedMatterCallbacks({
        matterId,
        call,
        hydrateText,
        reportError,
        placesOf: documents.relatedCorpusIndex,
      }),
      ...matterRecordCallbacks(session, call, reportError),
    };
  }
}
