/** The matters that share their documents with this one, with the places where their files lie in the workspace. */
import { api } from "../../../backend/_generated/api";
import type { ReportError } from "../../../shared/reports";
import type { RelatedMattersDeps } from "../../tools/records/related-matters";
import type { HydrateText } from "../../workspace/fetch-when-absent";
import type { CallBackend } from "./as-user";

/** Each related matter's folder by its id, and each of its documents' paths by theirs. */
type RelatedPlaces = { folderByMatter: ReadonlyMap<string, string>; pathByDoc: ReadonlyMap<string, string> };

/**
 * Joins two sources: the backend says which matters and documents are related, `placesOf` says
 * where they lie here. The places are only an addition: when they are null, the answers go out
 * without `folder` and `path`.
 */
export function relatedMatterCallbacks({
  matterId,
  call,
  placesOf,
  hydrateText,
  reportError,
}: {
  matterId: string;
  call: CallBackend;
  /** Nothing when the matter's documents can't be listed now. */
  placesOf: (matterId: string) => Promise<RelatedPlaces | null>;
  hydrateText: HydrateText;
  reportError: ReportError;
}): RelatedMattersDeps {
  // Lives as long as these callbacks, so a document's text is asked for at most once by each set
  // of them.
  const textsFetched = new Set<string>();
  const report = (error: unknown) => reportError("agent-related-matters", error);

  return {
    async list() {
      try {
        const matters = await call((client) => client.query(api.relatedMattersAgent.list, { matterId }));
        // The tool's list has no room for a refusal, so being signed out looks like having no
        // related matters, as does a failure below. The two other methods pass the `error` on.
        if ("error" in matters) return [];
        const places = await placesOf(matterId);
        return matters.map((matter) => {
          const folder = places?.folderByMatter.get(matter.matterId);
          // A matter without a known folder gets no `folder` key at all, rather than one that is
          // undefined.
          return { ...matter, ...(folder && { folder }) };
        });
      } catch (error) {
        report(error);
        return [];
      }
    },

    async listDocuments(relatedMatterId) {
      try {
        const answer = await call((client) =>
          client.query(api.relatedMattersAgent.listDocuments, { matterId, relatedMatterId }),
        );
        if ("error" in answer) return answer;
        const places = await placesOf(matterId);
        const folder = places?.folderByMatter.get(relatedMatterId);
        const documents = answer.documents.map((document) => {
          const path = places?.pathByDoc.get(document.id);
          return { ...document, ...(path && { path }) };
        });
        // `documents` must come after the spread of `answer`, which carries a list of the same
        // name without paths.
        return { ...answer, ...(folder && { folder }), documents };
      } catch (error) {
        report(error);
        return { error: "Related matter lookup unreachable." };
      }
    },

    async readDocument(request) {
      try {
        const answer = await call((client) =>
          client.query(api.relatedMattersAgent.readDocument, { matterId, ...request }),
        );
        if ("error" in answer) return answer;
        // Places are asked for anew at each read, so a document that had no path earlier can get
        // one later.
        const path = (await placesOf(matterId))?.pathByDoc.get(request.documentId);
        if (!path) return answer;
        if (!textsFetched.has(path)) {
          // Marked before the fetch begins, so that two reads that overlap do not both start one.
          textsFetched.add(path);
          // Not awaited: the answer already holds what the backend read, and the copy in the
          // workspace may arrive later.
          void hydrateText(path);
        }
        return { ...answer, path };
      } catch (error) {
        report(error);
        return { error: "Related matter read unreachable." };
      }
    },
  };
}
