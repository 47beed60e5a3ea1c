import { readAdminRole } from "@contracts/account";
import { createSignal } from "solid-js";
import { callProcedure } from "./backend";

const VIEW_AS_USER_KEY = "velk.viewAsUser";

const readSwitch = () => {
  try {
    return localStorage.getItem(VIEW_AS_USER_KEY) === "1";
  } catch {
    return false;
  }
};

const [isViewing, setViewing] = createSignal<boolean | null>(null);
/** Whether an administrator looks at the pages as anybody else sees them. Reactive. */
export const viewAsUser = (): boolean => isViewing() ?? readSwitch();

export function setViewAsUser(on: boolean): void {
  setViewing(on);
  try {
    localStorage.setItem(VIEW_AS_USER_KEY, on ? "1" : "0");
  } catch {
    // It holds until the page closes.
  }
}

let hasWarned = false;

/** Whether the person is an administrator; null when nobody could say. */
export async function lookupAdminRole(): Promise<boolean | null> {
  const { data, error } = await callProcedure(readAdminRole);
  if (!error) return data === true;
  if (!hasWarned) {
    const lost = "[velk/admin] role lookup failed (admin UI disabled; further failures silenced):";
    console.warn(lost, error.message || "unknown error");
  }
  hasWarned = true;
  return null;
}
