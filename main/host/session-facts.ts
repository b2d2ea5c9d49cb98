import type { SkillRecord } from "../tools/skills/load";

/** What the host callbacks of a session's tools know of the session they belong to. */
export type SessionFacts = {
  chatId: string;
  /** The matter's id, or "personal:" and the organisation's id. */
  routingKey: string;
  /** Absent on the Desk and in the set-up chat. */
  matterId?: string;
  /** Absent when the matter's record could not be read. */
  organizationId?: string;
  /** The gateway's name of the model that the session talks to. */
  model: string;
  /** The workspace folder. */
  root: string;
  /** Fires when the session ends; whatever a tool waits for ends with it. */
  abortSignal: AbortSignal;
  /** Takes note of the web addresses in a search's answer, which may then be read without asking. */
  noteWebAddresses: (text: string) => void;
  /** What the user has said in the running turn. */
  userWords: () => string;
  /** Absent where nobody could approve a skill's scripts. */
  skills?: SkillRecord[];
  /** The firm's playbook as the session's prompt has it. */
  firmPlaybook?: () => Promise<string | undefined>;
  /** Absent when a matter's memory could not be loaded: the session then saves neither notes nor playbooks. */
  memory?: { isFirmMember: boolean };
};
