/**
 * The facts that the system prompt is made of, read from the backend. Whatever can't be read is reported and left
 * out: a session without its letterhead is better than none.
 */
import type { ConvexHttpClient } from "convex/browser";
import { api } from "../../../backend/_generated/api";
import type { CourtIndexEntry } from "../../../shared/legal/courts/court";
import { runsFirm } from "../../../shared/matters/roles";
import type { ReportError } from "../../../shared/reports";
import { trimmedOrNone } from "./forum";
import {
  type ClientBrief,
  type ConfirmedFilingForm,
  emptyPromptContext,
  type FirmLetterhead,
  type LivePromptInputs,
  type MatterRecord,
  type MemoryNotes,
  matterRowPromptInputs,
  type OrganizationInputs,
  type PartyBrief,
  type PromptContext,
  partiesFromRows,
  type SeatPromptInputs,
  seatPromptInputs,
  toPlaybooks,
} from "./prompt-context";

/**
 * Narrowed to query, so no job passed to asUser can write to the backend through this type.
 */
export type BackendReader = Pick<ConvexHttpClient, "query">;
/** Runs a job as the signed-in person; gives nothing when there is none. */
export type AsUser = <Answer>(job: (client: BackendReader) => Promise<Answer>) => Promise<Answer | undefined>;

/**
 * 21,600,000 ms, or six hours: a change to the backend's courts can take that long to reach a
 * loader that has already read them.
 */
const COURT_INDEX_TTL_MS = 6 * 3_600_000;
/**
 * Counts only names that are kept: queryObservedFor filters first and cuts last.
 */
const MAX_OBSERVED_FOR = 3;

/** Answers a read, or its empty value when it failed. */
type Read = <Answer>(part: string, empty: Answer, answer: Promise<Answer>) => Promise<Answer>;
/** For a refresh: a prompt that lacks a part is worse than the one the session already has. */
const readStrictly: Read = (_part, _empty, answer) => answer;

export type PromptContextLoader = ReturnType<typeof createPromptContextLoader>;

/**
 * Failures are caught at two levels. readSoftly guards a single part, so its neighbours in the
 * same Promise.all still arrive; load guards a whole job and gives the empty value when the job
 * rejects. The maps and the court index below live as long as the loader and are shared by its
 * methods, so one loader must not pass from one person to another without forget.
 */
export function createPromptContextLoader({
  asUser,
  reportError,
  now = Date.now,
}: {
  asUser: AsUser;
  reportError: ReportError;
  /**
   * The clock by which the age of the court index is measured.
   */
  now?: () => number;
}) {
  let courtIndex: { at: number; index: CourtIndexEntry[] } | undefined;
  // A stored undefined means that the read worked and no form is confirmed. Callers can't tell it
  // from a matter that was never read.
  const filingForms = new Map<string, ConfirmedFilingForm | undefined>();
  // Matters whose latest read of the form failed and has already been reported.
  const unreadableForms = new Set<string>();

  // Puts the prefix before the part, so "seat" is reported as "agent-prompt-seat". load passes its
  // area on unchanged.
  const report = (part: string, error: unknown) => reportError(`agent-prompt-${part}`, error);
  const readSoftly: Read = (part, empty, answer) =>
    answer.catch((error) => {
      report(part, error);
      return empty;
    });
  /** One job as the signed-in person, whose failure costs only its own answer. */
  const load = async <Answer>(
    area: string,
    empty: Answer,
    job: (client: BackendReader) => Promise<Answer>,
    ids?: Record<string, string>,
  ) => {
    try {
      // With nobody signed in, asUser gives undefined, and the empty value is returned without a
      // report.
      return (await asUser(job)) ?? empty;
    } catch (error) {
      reportError(area, error, ids);
      return empty;
    }
  };

  /** The backend's courts take the place of those that are built in. */
  async function liveCourtIndexFor(client: BackendReader): Promise<CourtIndexEntry[] | undefined> {
    // Once the index is too old it is not used again, even if the new read fails. A failure is not
    // stored either, so the next call asks the backend again.
    if (courtIndex && now() - courtIndex.at < COURT_INDEX_TTL_MS) return courtIndex.index;
    // Soft even during a strict refresh: a failure here gives undefined and doesn't cost the
    // session its other live inputs.
    const index = await readSoftly("court-index", undefined, client.query(api.courtReadiness.index, {}));
    if (index) courtIndex = { at: now(), index };
    return index;
  }

  /** The last form that could be read stays in force; a run of failures is reported once. */
  async function readConfirmedFilingForm(client: BackendReader, matterId: string) {
    try {
      const confirmed = (await client.query(api.filingForms.current, { matterId }))?.confirmed;
      // This also runs when no form is confirmed, and then undefined replaces a form kept from
      // before. Only a failed read leaves the earlier form in force.
      filingForms.set(matterId, confirmed && { form: confirmed.form, sourceTitle: confirmed.sourceTitle });
      // After a success, the next failure counts as a new run and is reported again.
      unreadableForms.delete(matterId);
    } catch (error) {
      if (!unreadableForms.has(matterId)) report("filing-form", error);
      unreadableForms.add(matterId);
    }
    // After a failure this is the form last read, or undefined when none ever was.
    return filingForms.get(matterId);
  }

  // Serves both the first prompt and the refresh; the read passed in decides whether a failed part
  // becomes empty or rejects the whole. The filing form and the court index deal with their own
  // failures whichever read is given.
  async function readLiveInputs(
    client: BackendReader,
    matterId: string,
    matter: MatterRecord | undefined,
    organizationId: string | undefined,
    read: Read,
  ): Promise<LivePromptInputs> {
    // The names on the left follow the order of the array, so a new read must be added at the same
    // place in both. Without an organization the seat is null, which seatPromptInputs turns into
    // an attorney of a firm.
    const [seat, parties, observedFor, filingForm, courts] = await Promise.all([
      organizationId
        ? read("seat", null, client.query(api.organizationMembers.mySeat, { organizationId, matterId }))
        : null,
      read("parties", [], client.query(api.matterParties.list, { matterId })),
      matter?.firmRole === "observer" ? read("associations", [], queryObservedFor(client, matterId)) : [],
      readConfirmedFilingForm(client, matterId),
      matter?.court ? liveCourtIndexFor(client) : undefined,
    ]);
    return {
      ...seatPromptInputs(seat),
      ...matterRowPromptInputs(matter, courts),
      parties: partiesFromRows(parties),
      observedFor,
      filingForm,
    };
  }

  async function readOrganization(
    client: BackendReader,
    organizationId: string | undefined,
  ): Promise<OrganizationInputs> {
    // The user's contact details don't depend on an organization and are read without one too.
    const [orgProfile, userContact, letterhead] = await Promise.all([
      organizationId
        ? readSoftly("org-profile", null, client.query(api.organizationMembers.orgProfile, { organizationId }))
        : null,
      readSoftly("user-contact", null, client.query(api.users.me, {})),
      organizationId ? readFirmLetterhead(client, organizationId) : { barAdmissions: [] },
    ]);
    // The queries answer null for nothing, while the prompt's optional fields expect undefined.
    return { ...letterhead, orgProfile: orgProfile ?? undefined, userContact: userContact ?? undefined };
  }

  // The signer's details and the role share one soft read, so if either fails both are left out.
  // The firm's name comes from a separate read and survives that.
  async function readFirmLetterhead(client: BackendReader, organizationId: string): Promise<FirmLetterhead> {
    const [signing, firms] = await Promise.all([
      readSoftly(
        "firm-context",
        undefined,
        Promise.all([
          client.query(api.users.signerContext, { organizationId }),
          client.query(api.organizationMembers.myRole, { organizationId }),
        ]),
      ),
      readSoftly("firm-name", [], client.query(api.organizations.listForUser, {})),
    ]);
    const firmName = firms.find((firm) => firm._id === organizationId)?.name;
    // firmContext stays absent here: that the office could not be read is not the same as a firm
    // without an office address.
    if (!signing) return { firmName, barAdmissions: [] };
    const [{ office, serviceEmail, barAdmissions }, role] = signing;
    return {
      firmContext: { hasOfficeAddress: office !== null, userIsFirmAdmin: runsFirm(role) },
      officeAddress: trimmedOrNone(office?.address),
      officePhone: office?.phone,
      officeFax: office?.fax,
      serviceEmail: serviceEmail ?? undefined,
      firmName,
      barAdmissions,
    };
  }

  return {
    // A null from the query becomes undefined, just as for a read that failed, but only the
    // failure is reported.
    loadSessionMatter: (matterId: string) =>
      load<MatterRecord | undefined>(
        "agent-prompt-matter",
        undefined,
        async (client) => (await client.query(api.projects.get, { matterId })) ?? undefined,
      ),

    /** Whose notes and library the assistant reads, which other matters, and whether guests read its answers. */
    surroundingsOf: (matterId: string) =>
      asUser(async (client) => {
        const [matter, joined, guests] = await Promise.all([
          client.query(api.projects.get, { matterId }),
          client.query(api.relatedMattersAgent.list, { matterId }),
          client.query(api.projectMembers.listByMatter, { matterId }),
        ]);
        // Sorted, so that the same matters listed in another order give the same string.
        const others = joined.map((other) => other.matterId).sort();
        // One string to compare with an earlier one. With party p1, no library, one guest and the
        // matters b and a, it reads "p1,,true,a,b". This method doesn't go through load, so a
        // failed query rejects to the caller.
        return [matter?.clientPartyId, matter?.clientLibrary, guests.length > 0, ...others].join();
      }),

    loadMatterPromptContext: (matterId: string, matter: MatterRecord | undefined) =>
      load("agent-prompt-matter", emptyPromptContext(), async (client): Promise<PromptContext> => {
        // When the matter could not be loaded there is no organization, and the reads that need
        // one are skipped.
        const organizationId = matter?.organizationId;
        const [organization, live, playbooks, clausePositions] = await Promise.all([
          readOrganization(client, organizationId),
          readLiveInputs(client, matterId, matter, organizationId, readSoftly),
          readSoftly("playbooks", null, client.query(api.playbooks.getForMatter, { matterId })),
          readSoftly("clause-positions", [], client.query(api.playbookEvolution.positionsForMatter, { matterId })),
        ]);
        return { ...organization, ...live, ...toPlaybooks(playbooks), clausePositions };
      }),

    loadPersonalPromptContext: (organizationId: string) =>
      load("agent-prompt-personal", emptyPromptContext(), async (client): Promise<PromptContext> => {
        const [organization, seat, playbooks] = await Promise.all([
          readOrganization(client, organizationId),
          readSoftly("seat", null, client.query(api.organizationMembers.mySeat, { organizationId })),
          readSoftly("playbooks", null, client.query(api.playbooks.getForPersonalSession, { organizationId })),
        ]);
        // The empty context comes first to fill the matter's fields, such as no parties and the
        // role of counsel; the later spreads must be able to override its seat and bar admissions.
        return { ...emptyPromptContext(), ...organization, ...seatPromptInputs(seat), ...toPlaybooks(playbooks) };
      }),

    /** Nothing when any of it could not be read: the session keeps the prompt it has. */
    readMatterLivePromptInputs: (matterId: string, organizationId: string | undefined) =>
      load<LivePromptInputs | undefined>("agent-prompt-refresh", undefined, async (client) => {
        const matter = await client.query(api.projects.get, { matterId });
        // Without this throw, a matter that is gone would give live inputs with its note, forum
        // and dates blank, and they would replace good ones. load reports the error and returns
        // undefined.
        if (!matter) throw new Error("matter not readable");
        return readLiveInputs(client, matterId, matter, organizationId ?? matter.organizationId, readStrictly);
      }),

    // A null seat still gives an answer, the default one; undefined comes only from a failure or
    // when nobody is signed in.
    readSeatLivePromptInputs: (organizationId: string) =>
      load<SeatPromptInputs | undefined>("agent-prompt-refresh", undefined, async (client) =>
        seatPromptInputs(await client.query(api.organizationMembers.mySeat, { organizationId })),
      ),

    loadMemory: async (matterId: string): Promise<MemoryNotes | undefined> => {
      try {
        return await asUser((client) => client.query(api.memories.listForLoop, { matterId }));
      } catch (error) {
        // Goes to the console only; reportError is not called for it.
        console.warn("[agent-host] memory hydration failed (continuing without):", error);
        return undefined;
      }
    },

    loadClientBrief: (matterId: string) =>
      load<ClientBrief | undefined>(
        "client-brief",
        undefined,
        async (client) => (await client.query(api.companySites.briefForMatter, { matterId })) ?? undefined,
        { matterId },
      ),

    loadPartyBriefs: (matterId: string) =>
      load<PartyBrief[]>(
        "party-briefs",
        [],
        (client) => client.query(api.companySites.partyBriefsForMatter, { matterId }),
        { matterId },
      ),

    /** The form that the matter's court papers follow; the attorney may confirm it while they are written. */
    filingFormOf: (matterId: string) =>
      load<ConfirmedFilingForm | undefined>("agent-prompt-filing-form", undefined, (client) =>
        readConfirmedFilingForm(client, matterId),
      ),

    /** What was read for one person is not kept for the next. */
    forget(): void {
      // The court index is kept on purpose of scope: it is read without any id, and only its age
      // retires it.
      filingForms.clear();
      unreadableForms.clear();
    },
  };
}

/**
 * A failure rejects, and the caller's read decides what becomes of it. Matters that the firm
 * itself only observes and blank names are dropped before the cut, so they don't use up one of the
 * three places.
 */
async function queryObservedFor(client: BackendReader, matterId: string): Promise<string[]> {
  const links = await client.query(api.matterAssociations.listForMatter, { matterId });
  return links
    .filter(({ otherMatter }) => otherMatter.firmRole !== "observer")
    .flatMap(({ otherMatter }) => trimmedOrNone(otherMatter.name) ?? [])
    .slice(0, MAX_OBSERVED_FOR);
}
