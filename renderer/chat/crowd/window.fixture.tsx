/** A window of somebody who has a chat open and writes into it. */
import { renderHook } from "@testing-library/react";
import { ConvexProvider } from "convex/react";
import type { ReactNode } from "react";
import { vi } from "vitest";
import type { Chance } from "../../../shared/testing/chance";
import { PlatformProvider, type WorkspacePlatform } from "../../platform/platform";
import type { ChatId } from "../turn/turn-writers";
import type { Computer } from "./computer.fixture";
import { connect, type Server } from "./server.fixture";

export type WindowCode = Awaited<ReturnType<typeof loadWindowCode>>;
export type Window = ReturnType<typeof openWindow>;

/** The code with a memory of its own, as each window has it. */
export async function loadWindowCode(computer: string) {
  vi.resetModules();
  vi.doMock("../turn/work-place", async (load) => ({
    ...(await load<typeof import("../turn/work-place")>()),
    placeId: () => computer,
    thisPlace: () => ({ id: computer, kind: "desktop", label: computer }),
  }));
  return {
    ...(await import("../compose/use-send-message")),
    ...(await import("../compose/use-live-chat")),
    ...(await import("../compose/use-colleagues-notes")),
    ...(await import("../compose/use-waiting-messages")),
    ...(await import("../thread/use-turn-care")),
    ...(await import("../thread/running-reply")),
    ...(await import("../turn/running-turns")),
    ...(await import("../turn/turn-writers")),
  };
}

export function openWindow(code: WindowCode, server: Server, computer: Computer, chance: Chance) {
  const { client, network, up, down } = connect(server, computer.person, chance);
  const { agent, fromProcess } = computer.openWindow();
  const platform = { agent } as unknown as WorkspacePlatform;
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ConvexProvider client={client}>
      <PlatformProvider platform={platform}>{children}</PlatformProvider>
    </ConvexProvider>
  );
  // Ids begin anew with every server.
  code.queuedHere.clear();
  code.relayedHere.clear();
  const writers = renderHook(() => code.useTurnWriters(), { wrapper });
  const letGo = code.takeUpTurns(agent, writers.result.current);

  /** What could not be sent stands in the composer again. */
  const unsent: string[] = [];
  let isSending = false;
  const showChat = (chatId: ChatId) =>
    renderHook(
      () => {
        const chat = code.useLiveChat(chatId);
        const job = code.useSendJob({
          matterId: server.matterId,
          chat,
          onActiveChat() {},
          onSent() {
            isSending = false;
          },
          onFailed({ text }) {
            isSending = false;
            unsent.push(text);
          },
        });
        code.useRelay(chat);
        code.useTurnCare(chatId, code.runningReply(chat.tail));
        return { chat, job };
      },
      { wrapper },
    );
  let shown: ReturnType<typeof showChat> | undefined;
  return {
    computer,
    network,
    unsent,
    show(chatId: ChatId): void {
      shown = showChat(chatId);
    },
    leaveChat(): void {
      shown?.unmount();
      shown = undefined;
    },
    close: letGo,
    isSending: () => isSending,
    canWrite: () => shown?.result.current.chat.isLoaded === true,
    send(text: string): void {
      isSending = true;
      shown?.result.current.job.run(text, true);
    },
    cutOff(ms: number): void {
      for (const line of [up, down]) line.hold(ms);
    },
    /** What it has sent is under way. It hears nothing. */
    freeze(ms: number): void {
      for (const line of [down, fromProcess]) line.hold(ms);
    },
  };
}
