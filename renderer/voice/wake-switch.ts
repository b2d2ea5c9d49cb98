/** Whether the user wants to be heard without a key, for as long as this window lives. */
import { createValueStore } from "../kit/value-store";

const enabled = createValueStore(false);

export const wakeWordEnabled = enabled.get;
export const setWakeWordEnabled = enabled.set;
export const onWakeWordChange = enabled.subscribe;
export const useWakeWordEnabled = enabled.use;
