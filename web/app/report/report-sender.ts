import { currentUser } from "@service/session";
import type { ReportSender } from "./problem-report";

/** Whoever is signed in: their reports reach the people who look after the service. Reactive. */
export function reportSender(): ReportSender | undefined {
  const userId = currentUser()?.id;
  return userId ? { userId } : undefined;
}
