import { currentUser, freshSession } from "@engine/cloud";
import { REPORTS_URL } from "@engine/settings";
import type { ReportSender } from "./problem-report";

/** Whoever is signed in, where this build has somewhere to send reports. Reactive. */
export function reportSender(): ReportSender | undefined {
  const userId = currentUser()?.id;
  if (!userId || !REPORTS_URL) return undefined;
  return { userId, accessToken: async () => (await freshSession()).data?.accessToken ?? null };
}
