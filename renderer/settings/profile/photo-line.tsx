/*
 * Shows a person's photo with ways to replace or remove it. A chosen file must first decode as a
 * picture; it is then read into memory, the backend hands out a signed upload address, the bytes
 * go there, and last the storage key is written to the user record. Both buttons share one busy
 * flag and one error text, which takes the place of the format hint. The new photo is not kept
 * here: the avatar draws whatever the user prop says.
 */
import { useAction, useMutation } from "convex/react";
import { useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { uploadRefusal } from "../../../shared/full-disk";
import { describeMutationError, guardAction, PlainButton, SecondaryButton, SteadyLabel } from "../../kit";
import { Avatar } from "../../platform/avatar";
import { usePlatform } from "../../platform/platform";
import type { UserRecord } from "../../platform/session/user";
import { isPicture } from "./photo-check";

/** The person's photo. It is stored at once, apart from the form around it. */
export function PhotoLine({ user }: { user: UserRecord }) {
  const { putSignedUrl } = usePlatform();
  const requestUpload = useAction(backend.storage.requestAvatarUploadUrl);
  const setPicture = useMutation(backend.users.setPicture);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const picker = useRef<HTMLInputElement>(null);

  const upload = async (file: File) => {
    setIsBusy(true);
    setError(undefined);
    // This check can stay outside the try because isPicture answers false for a file that won't
    // decode and does not reject.
    if (!(await isPicture(file))) {
      // The finally below does not cover this early return, so the busy flag has to be lowered by
      // hand.
      setIsBusy(false);
      return setError("This file can’t be read as a picture. Choose another one.");
    }
    try {
      const bytes = await file.arrayBuffer();
      const ticket = await requestUpload({ contentType: file.type, sizeBytes: file.size });
      const { ok, status } = await putSignedUrl(ticket.uploadUrl, ticket.requiredHeaders, bytes);
      // A refused upload comes back as ok: false. Without this throw, setPicture would go on to
      // record a key whose file was turned down.
      if (!ok) throw uploadRefusal(status, `upload failed (${status})`);
      // This comes last so that a failure in any step before it leaves the old key, and with it
      // the old photo, in place.
      await setPicture({ pictureKey: ticket.storageKey });
    } catch (failure) {
      setError(describeMutationError("avatar-upload", failure, undefined, "Could not upload the photo"));
    } finally {
      setIsBusy(false);
    }
  };
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
      <Avatar name={user.name || user.email} picture={user.picture} pictureKey={user.pictureKey} size="xl" />
      <input
        ref={picker}
        type="file"
        hidden
        aria-label="Photo"
        accept="image/jpeg,image/png,image/webp,image/gif"
        onChange={({ target }) => {
          // The file has to be taken before the value is cleared, since clearing a file input also
          // empties its list of files.
          const file = target.files?.[0];
          // The same file can be picked again.
          target.value = "";
          if (file) void upload(file);
        }}
      />
      <SecondaryButton size="sm" disabled={isBusy} onClick={() => picker.current?.click()}>
        <SteadyLabel show={isBusy ? "Uploading" : "Change photo"} labels={["Change photo", "Uploading"]} />
      </SecondaryButton>
      {user.pictureKey && (
        <PlainButton
          size="sm"
          disabled={isBusy}
          onClick={() =>
            guardAction(() => setPicture({ pictureKey: null }), {
              area: "account-settings",
              ids: { action: "setPicture" },
              onStart: () => setError(undefined),
              onError: setError,
            })
          }
        >
          Remove
        </PlainButton>
      )}
      <p role={error ? "alert" : undefined} className={`text-small ${error ? "text-danger" : "text-muted"}`}>
        {error ?? "JPG, PNG, WebP, or GIF · up to 8 MB"}
      </p>
    </div>
  );
}
