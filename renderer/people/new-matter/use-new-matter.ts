/** The state of the dialog that opens a matter, and what its buttons do. */
import { useMutation } from "convex/react";
import { useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { stateOfDistrict } from "../../../shared/legal/courts/forums";
import { isStaff } from "../../../shared/matters/roles";
import { seenIn } from "../../../shared/matters/seen-conflicts";
import { describeMutationError, readStored, tellFailure, writeStored } from "../../kit";
import { useEdition } from "../../platform/firm";
import { useUser } from "../../platform/session/user";
import { type ConflictHit, MORE_FOUND, nameConflictsFromError } from "../conflicts/name-conflict-rules";
import { useDirectory } from "../directory";
import { changeForm, lastJurisdictionKey, type MatterForm, namesIn, toCreateArgs } from "./new-matter-rules";

/**
 * Says first that the matter exists, so that nobody creates it again because the link failed.
 */
const NOT_LINKED = "The matter is created, but it couldn’t be linked to the other one. Link it under Matter Knowledge.";

export type NewMatterProps = {
  organizationId: Id<"organizations">;
  /** Called when no matter was made. */
  onClose: () => void;
  /** Called in its place when one was made, whatever step the dialog was closed from. */
  onCreated: (matterId: Id<"projects">) => void;
  /**
   * Read once as the starting state; a later change of this prop does not move the picked client.
   * A legal department uses its own company instead.
   */
  initialClientId?: Id<"parties">;
  initialFirmRole?: "counsel" | "observer";
  linkToMatterId?: Id<"projects">;
};

type Step = "details" | "attorneys" | "notice";

/**
 * Holds the form, the found conflicts and the created matter's id for the views of the dialog.
 * onMade fires as soon as the backend confirms the matter, while matterId is set after linking has
 * been tried.
 */
export function useNewMatter(props: NewMatterProps, onMade: (matterId: Id<"projects">) => void) {
  const { organizationId, linkToMatterId } = props;
  const { edition, inHouse, companyPartyId, companyName, say } = useEdition(organizationId);
  const { user, orgs } = useUser();
  const { directory } = useDirectory(organizationId);
  const create = useMutation(backend.projects.create);
  const link = useMutation(backend.matterAssociations.link);

  const [step, setStep] = useState<Step>("details");
  const [pickedClient, setClient] = useState(props.initialClientId);
  // Its record may not be in the directory yet when it was made a moment ago.
  const [pickedName, setPickedName] = useState<string>();
  // Read once on opening, so the "Last matter" tag does not shift when this matter's own
  // jurisdiction is stored.
  const [ofLastMatter] = useState(() => readStored(lastJurisdictionKey(organizationId)) ?? "");
  const [form, setForm] = useState<MatterForm>(() => ({
    name: "",
    firmRole: props.initialFirmRole ?? "counsel",
    matterType: "",
    jurisdiction: ofLastMatter,
    phi: "none",
    isPhiSaid: false,
    courtSystem: "none",
    court: "",
    opposing: "",
    notes: "",
    businessUnit: "",
    isTest: false,
  }));
  // Stays false while the jurisdiction is a default. Once true, neither the firm's default nor a
  // chosen court replaces it.
  const [isJurisdictionSaid, setIsJurisdictionSaid] = useState(false);
  // Undefined means there is nothing to review; an array switches the dialog to the conflicts
  // view.
  const [hits, setHits] = useState<readonly ConflictHit[]>();
  const [resolution, setResolution] = useState("");
  const [matterId, setMatterId] = useState<Id<"projects">>();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();

  const change = (changed: Partial<MatterForm>) => {
    if (changed.jurisdiction !== undefined) setIsJurisdictionSaid(true);
    // A jurisdiction that only stands there by default gives way to the state of the chosen court.
    const jurisdiction = isJurisdictionSaid ? undefined : stateOfDistrict(changed.court);
    // The state is sent together with the court, so changeForm keeps the court although the forum
    // moves. With "PA" standing by default, picking a Florida district court gives "FL" and that
    // court. The flag stays false, so another court can move the state again.
    setForm((before) => changeForm(before, { ...(jurisdiction && { jurisdiction }), ...changed }, edition));
  };
  const firmDefault = orgs?.find(({ _id }) => _id === organizationId)?.defaultJurisdiction;
  // The firm's default may arrive after the form is first drawn. It fills an empty jurisdiction,
  // so one taken from the last matter stays, and a field somebody has cleared is not filled again.
  useEffect(() => {
    if (firmDefault && !isJurisdictionSaid) {
      setForm((before) => (before.jurisdiction ? before : { ...before, jurisdiction: firmDefault }));
    }
  }, [firmDefault, isJurisdictionSaid]);

  // A legal department has one client.
  const client = inHouse ? companyPartyId : pickedClient;
  const known = directory?.find(({ _id }) => _id === client)?.name;
  // The directory's name comes first; the name given with the pick covers a client whose record
  // has not arrived.
  const clientName = known ?? (inHouse ? companyName : pickedName);
  const canCreate = form.name.trim() !== "" && client !== undefined && !isBusy;

  /** Runs one call at a time; its failure becomes the dialog's error line. */
  const run = async (work: () => Promise<unknown>, sentenceFor: (failure: unknown) => string | undefined) => {
    setIsBusy(true);
    setError(undefined);
    try {
      await work();
    } catch (failure) {
      setError(sentenceFor(failure));
    }
    // Reached after success and failure alike, because the catch above handles the error.
    setIsBusy(false);
  };

  const submitDetails = () => {
    // Once conflicts are shown, a blank resolution stops the submit here too, not just at the
    // button.
    if (!canCreate || (hits && !resolution.trim())) return;
    void run(
      async () => {
        const answer = await create({
          organizationId,
          clientPartyId: client,
          ...toCreateArgs(form, edition, isStaff(user)),
          ...(hits && { conflictResolution: resolution.trim(), conflictsSeen: seenIn(hits) }),
          conflictsAsResult: true,
        });
        // Conflicts in the answer mean that no matter was made. If some had already been reviewed,
        // the extra sentence explains why the same view is back with a new list.
        if ("conflicts" in answer) {
          if (hits) setError(MORE_FOUND);
          return setHits(answer.conflicts);
        }
        // Must come before the link call, so that a dialog closed during it still reports the
        // matter.
        onMade(answer.matterId);
        if (linkToMatterId) {
          // The failure is caught on the spot. If it reached run, the dialog would say that the
          // matter could not be created and would stay on the details.
          await link({ matterAId: linkToMatterId, matterBId: answer.matterId, type: "related_litigation" }).catch(
            tellFailure("new-matter", { matterId: answer.matterId, linkToMatterId }, NOT_LINKED),
          );
        }
        writeStored(lastJurisdictionKey(organizationId), form.jurisdiction.trim());
        setMatterId(answer.matterId);
        setHits(undefined);
        setStep("attorneys");
      },
      (failure) => {
        // Conflicts can also arrive as a thrown error. They open the same view, and returning
        // undefined keeps the error line empty.
        const found = nameConflictsFromError(failure);
        if (found) {
          setHits(found);
          return undefined;
        }
        return describeMutationError("matter-create", failure, {}, "Could not create the matter — try again.");
      },
    );
  };

  return {
    organizationId,
    step,
    setStep,
    edition,
    inHouse,
    say,
    companyName,
    client,
    clientName,
    pickClient: (partyId: Id<"parties">, name: string) => {
      setClient(partyId);
      setPickedName(name);
    },
    form,
    change,
    firmDefault,
    ofLastMatter,
    isStaff: isStaff(user),
    userId: user?._id,
    isInSeveralFirms: (orgs ?? []).filter(({ isPersonal }) => !isPersonal).length > 1,
    hits,
    opposing: namesIn(form.opposing),
    resolution,
    setResolution,
    // What was typed in the form stays. The resolution is dropped with the hits it was written
    // for, so it cannot go along with different ones.
    backToForm: () => {
      setHits(undefined);
      setResolution("");
      setError(undefined);
    },
    matterId,
    canCreate,
    isBusy,
    error,
    setError,
    run,
    submitDetails,
  };
}

export type NewMatter = ReturnType<typeof useNewMatter>;
