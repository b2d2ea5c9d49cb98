/** Which font the firm's court filings use where the court's rule allows more than one. */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { errKind, reportCaught, Section, SelectField, Subject } from "../../kit";

export function CourtFontSetting({ organizationId }: { organizationId: Id<"organizations"> }) {
  const preference = useQuery(backend.courtPreferences.get, { organizationId });
  const set = useMutation(backend.courtPreferences.set);
  const [isBusy, setIsBusy] = useState(false);
  const [note, setNote] = useState<string>();
  // Nothing is drawn until the preference has loaded. This return stands below all the hooks,
  // because React needs them in the same order on every render.
  if (!preference) return null;

  // Saves as soon as a font is picked, without a button. The field is disabled meanwhile, so a
  // second choice cannot overtake the first.
  const choose = async (font: string) => {
    setIsBusy(true);
    // Takes away the last outcome, so that an old “Saved” does not stand beside a new attempt.
    setNote(undefined);
    try {
      // The option for the default has an empty value, which is sent as null; “Arial” would be
      // sent as it is. The field shows the font from the query, not the one just picked, so after
      // a failed save it still shows what is stored.
      await set({ organizationId, font: font || null });
      setNote("Saved. New filings use it.");
    } catch (error) {
      reportCaught("court-font-setting", errKind(error), { organizationId });
      setNote("Couldn't save that — try again.");
    } finally {
      setIsBusy(false);
    }
  };
  return (
    <Subject
      title={<Section>Court filings</Section>}
      about="When a court’s rule allows more than one font, Tolvo files in the one you choose here. Florida appeals, for example, allow Arial 14 or Bookman Old Style 14 (Fla. R. App. P. 9.045(b))."
    >
      <div className="grid max-w-[32rem] gap-2">
        <SelectField
          label="Font when there’s a choice"
          className="max-w-[22rem]"
          value={preference.font ?? ""}
          disabled={isBusy}
          onChange={choose}
          options={[
            { value: "", label: "Tolvo’s default" },
            ...preference.choices.map((font) => ({ value: font, label: font })),
          ]}
          hint="Where a court doesn’t allow this font, its own rule wins. The certificate of compliance always names the font the filing actually uses. An attorney can still ask for a different allowed font on one filing."
        />
        {note && (
          <p role="status" className="text-ui text-soft">
            {note}
          </p>
        )}
      </div>
    </Subject>
  );
}
