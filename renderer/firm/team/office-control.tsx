/*
 * Lets the viewer pick the office a member signs from and saves the choice at once, without a
 * separate button. The selected value is derived from the `member` prop and the list of offices,
 * not kept in state, so a new choice shows once that prop changes.
 */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { guardAction, Select } from "../../kit";
import { displayName, type FirmMember } from "./role-rules";

/** From which office the member signs; a firm with one has nothing to choose. */
export function OfficeControl({ organizationId, member }: { organizationId: Id<"organizations">; member: FirmMember }) {
  const offices = useQuery(backend.firmLocations.list, { organizationId });
  const setOffice = useMutation(backend.organizationMembers.setOffice);
  const [error, setError] = useState<string>();
  // The list is undefined while loading, which is treated like a firm with nothing to choose.
  if (!offices || offices.length < 2) return null;
  // A member without an office, or with one that is not in the list, is shown at the primary
  // office. This is display only; nothing is saved until somebody chooses.
  const own = offices.find(({ _id }) => _id === member.officeId) ?? offices.find(({ isPrimary }) => isPrimary);
  // The select hands back a plain string, hence the cast; the values offered are the ids from
  // `offices`.
  const choose = (locationId: string) =>
    guardAction(
      () => setOffice({ organizationId, userId: member.userId, locationId: locationId as Id<"firmLocations"> }),
      { area: "firm-members", ids: { action: "setOffice" }, onStart: () => setError(undefined), onError: setError },
    );
  return (
    <div className="flex min-h-8 flex-wrap items-center justify-between gap-x-4 gap-y-1">
      <h3 className="font-medium">Signs from</h3>
      <Select
        aria-label={`Office of ${displayName(member)}`}
        value={own?._id ?? ""}
        onChange={choose}
        options={offices.map(({ _id: value, label, isPrimary }) => ({
          value,
          label: isPrimary ? `${label} (primary)` : label,
        }))}
      />
      {error && (
        <p role="alert" className="basis-full text-ui text-danger">
          {error}
        </p>
      )}
    </div>
  );
}
