import { useCallback, useState } from "react";

/** State that belongs to one chat: in another one it is unset, and back in its own it is there again. */
export function useStateOf<Value>(chatId: string | undefined) {
  const [held, setHeld] = useState<{ chatId?: string; value?: Value }>({});
  const set = useCallback((value: Value | undefined) => setHeld({ chatId, value }), [chatId]);
  return [held.chatId === chatId ? held.value : undefined, set] as const;
}
