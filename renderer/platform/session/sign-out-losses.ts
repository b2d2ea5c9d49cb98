import { closeLoss, closeLossWords } from "../../../shared/chats/closing-question";
import { reportError } from "../../kit/report";

/** What signing out now would end: a running answer, files on their way. */
export async function signOutLosses(): Promise<string[]> {
  try {
    const loss = closeLoss(await api.updater.mainBusy());
    return loss ? closeLossWords(loss, "sign out").lines : [];
  } catch (error) {
    // Whoever wants to sign out can do so even when nobody knows what runs.
    reportError("auth-signout-check", error);
    return [];
  }
}
