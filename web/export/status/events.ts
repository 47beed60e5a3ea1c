import { createSlots } from "@ground/basics";

/** Where this build tells what people use, if anywhere. */
export const exportEvents = createSlots<{ track(name: string, properties: Record<string, unknown>): void }>(
  "export events",
  { track: () => {} },
);
