/** Questions that other screens hand to a matter's chat, and the way back from the answer. One of each a window. */
import { errName } from "../../kit/errors";
import { reportCaught } from "../../kit/report";

const ASK_KEY = "tolvo:pending-ask";
const RETURN_KEY = "tolvo:ask-return";
const DESK_ASK_KEY = "tolvo:pending-desk-ask";
/** Says which matter, or whose research (`personalRoutingKey`), a question has just been handed to. */
export const PENDING_ASK_EVENT = "tolvo:pending-ask";

export type ReturnTarget = { to: string; label: string };
export type PendingAsk = { text: string; autoSend: boolean; returnTo?: ReturnTarget };
export type AskReturnMarker = ReturnTarget & { matterId: string; chatId?: string };

export function setPendingAsk(
  matterId: string,
  text: string,
  options: { autoSend?: boolean; returnTo?: ReturnTarget } = {},
): void {
  const { autoSend, returnTo } = options;
  write("pending-ask.set", ASK_KEY, { matterId, text, autoSend: autoSend === true, ...(returnTo ? { returnTo } : {}) });
  window.dispatchEvent(new CustomEvent(PENDING_ASK_EVENT, { detail: matterId }));
}

export function peekPendingAsk(matterId: string): PendingAsk | undefined {
  const ask = read(ASK_KEY);
  if (ask?.matterId !== matterId || typeof ask.text !== "string" || !ask.text.trim()) return undefined;
  const returnTo = ask.returnTo as ReturnTarget | undefined;
  return { text: ask.text, autoSend: ask.autoSend === true, ...(returnTo ? { returnTo } : {}) };
}

/** Takes the question out of its slot: it is asked once. */
export function consumePendingAsk(matterId: string): PendingAsk | undefined {
  const ask = peekPendingAsk(matterId);
  if (ask) remove("pending-ask.consume", ASK_KEY);
  return ask;
}

/** Stands where a matter's id would for turns that belong to no matter. */
export const personalRoutingKey = (organizationId: string): string => `personal:${organizationId}`;

/** Hands a question to research without a matter, which asks it at once, or when it opens for this firm. */
export function setPendingDeskAsk(organizationId: string, text: string): void {
  write("pending-desk-ask.set", DESK_ASK_KEY, { organizationId, text });
  window.dispatchEvent(new CustomEvent(PENDING_ASK_EVENT, { detail: personalRoutingKey(organizationId) }));
}

export function consumePendingDeskAsk(organizationId: string): { text: string } | undefined {
  const ask = read(DESK_ASK_KEY);
  if (ask?.organizationId !== organizationId || typeof ask.text !== "string" || !ask.text.trim()) return undefined;
  remove("pending-desk-ask.consume", DESK_ASK_KEY);
  return { text: ask.text };
}

export const setAskReturn = (marker: AskReturnMarker): void => write("ask-return.set", RETURN_KEY, marker);

/** The question has its chat now, so the way back can be shown there. */
export function attachAskReturnChat(matterId: string, chatId: string): void {
  const marker = read(RETURN_KEY, "ask-return.attach");
  if (marker?.matterId === matterId) write("ask-return.attach", RETURN_KEY, { ...marker, chatId });
}

export function peekAskReturn(chatId: string): AskReturnMarker | undefined {
  const marker = read(RETURN_KEY);
  return marker?.chatId === chatId && typeof marker.to === "string" && marker.to
    ? (marker as AskReturnMarker)
    : undefined;
}

export const clearAskReturn = (): void => remove("ask-return.clear", RETURN_KEY);

function read(key: string, step?: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(sessionStorage.getItem(key) ?? "null");
    return typeof value === "object" && value !== null ? (value as Record<string, unknown>) : undefined;
  } catch (error) {
    if (step) reportStorage(step, error);
    return undefined;
  }
}

function write(step: string, key: string, value: unknown): void {
  try {
    sessionStorage.setItem(key, JSON.stringify(value));
  } catch (error) {
    reportStorage(step, error);
  }
}

function remove(step: string, key: string): void {
  try {
    sessionStorage.removeItem(key);
  } catch (error) {
    reportStorage(step, error);
  }
}

const reportStorage = (step: string, error: unknown) => reportCaught("storage", errName(error), { key: step });
