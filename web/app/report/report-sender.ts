import { currentUser, freshSession } from "@engine/cloud";
import type { ReportSender } from "./problem-report";

/** Whoever is signed in: their reports reach the people who look after the service. Reactive. */
export function reportSender(): ReportSender | undefined {
  const userId = currentUser()?.id;
  if (!userId) return undefined;
  return { userId, accessToken: async () => (await freshSession()).data?.accessToken ?? null };
}
