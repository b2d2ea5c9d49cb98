/** Asks for the password of files that came in locked: by itself, or when a screen wants one opened. */
import { useQuery } from "convex/react";
import { useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { useLatest } from "../../kit";
import { useTypingPause } from "../../platform/typing-pause";
import { answerUnlockRequests, type LockedPdfFile } from "../../platform/unlock-pdfs";
import { LockedPdfModal } from "./locked-pdf-modal";

/** Files of one upload turn up one after the other; they are asked about together. */
const SETTLE_MS = 4000;

type Request = { files: readonly LockedPdfFile[]; asked: boolean };

export function LockedPdfHost() {
  const locked = useQuery(backend.lockedPdfs.mine);
  const [request, setRequest] = useState<Request>();
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set());
  const latest = useLatest(request);
  useEffect(() => answerUnlockRequests((files) => latest.current ?? setRequest({ files, asked: false })), [latest]);

  const waiting = (locked ?? []).filter(({ _id }) => !closed.has(_id));
  const reason = request ? undefined : waiting.map(({ _id }) => _id).join();
  useTypingPause(reason, SETTLE_MS, () => setRequest({ files: waiting, asked: true }));

  if (!request) return null;
  const close = () => {
    setClosed(new Set([...closed, ...request.files.map(({ _id }) => _id)]));
    setRequest(undefined);
  };
  const isAnswered =
    request.asked && locked !== undefined && !request.files.some((file) => locked.some(({ _id }) => _id === file._id));
  return <LockedPdfModal {...request} isAnswered={isAnswered} onClose={close} />;
}
