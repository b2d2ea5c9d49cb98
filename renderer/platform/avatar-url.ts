/*
 * Turns a stored key or a given address into one that an image can show. A key goes before
 * `picture` and is first exchanged for a download address; an http address is then fetched into a
 * blob address, and anything else passes through as it is.
 */
import { useConvex } from "convex/react";
import { useEffect, useState } from "react";
import { api as backend } from "../../backend/_generated/api";
import { errKind } from "../kit/errors";
import { reportCaught } from "../kit/report";
import { fetchAsAddress } from "./bytes";

/** The address of a person's picture that an image can show; the old one stays until the new one is there. */
export function useUserAvatarUrl(picture?: string, pictureKey?: string): string | undefined {
  const client = useConvex();
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    let isCurrent = true;
    let owned: string | undefined;
    const show = async () => {
      const remote = pictureKey
        ? await client.action(backend.storage.requestAvatarUrl, { key: pictureKey }).then(
            ({ downloadUrl }) => downloadUrl,
            (error) => reportCaught("user-avatar", `presign-failed:${errKind(error)}`),
          )
        : picture;
      const shown =
        remote && /^https?:/i.test(remote)
          ? await fetchAsAddress(remote).catch((error) =>
              reportCaught("user-avatar", `resolve-failed:${errKind(error)}`),
            )
          : remote;
      // Only a blob address made here is ours to revoke; one handed in as `picture` stays the
      // caller's.
      if (shown?.startsWith("blob:") && shown !== picture) owned = shown;
      // When the cleanup ran during the loading it found nothing to revoke, so the late address is
      // released here and not shown.
      if (isCurrent) setAddress(shown ?? undefined);
      else release();
    };
    const release = () => {
      if (owned) URL.revokeObjectURL(owned);
    };
    void show();
    return () => {
      isCurrent = false;
      release();
    };
  }, [client, picture, pictureKey]);
  return address;
}
