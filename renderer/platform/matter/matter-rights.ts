/** What somebody may do on a matter, by their access to it. The backend checks each step itself. */
import type { MatterAccess } from "./matter-record";

type Access = MatterAccess | null | undefined;

export const isMatterAdmin = (access: Access): boolean => (access?.level ?? 0) >= 3;
/** File drafts, keep dates and tasks, confirm what waits for review: the firm's own people. */
export const mayWork = (access: Access): boolean => mayAdd(access) && !isGuest(access);
/** Delete for good. Support staff put a matter's papers aside, and no more. */
export const mayErase = (access: Access): boolean => mayWork(access) && access?.source === "team";
/** Add documents and notes. Outside guests may change what they added, which the backend marks as `isOwn`. */
export const mayAdd = (access: Access): boolean => (access?.level ?? 0) >= 2;
export const isGuest = (access: Access): boolean => access?.source === "guest";
/** While the answer is out, nobody is turned away. */
export const mayAsk = (access: Access): boolean => access?.canAsk !== false;
