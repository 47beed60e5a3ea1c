import { MAIN_CHANNELS } from "@contracts/channels";
import type { DesktopOrvelIdentity, OrvelDesktopView } from "@contracts/orvel-desktop";
import { mainBridgeClient } from "@ground/desktop";
import { currentSession } from "@service/session";
import { readThemePreference } from "@ui/theme";
import { viewerOf } from "./viewer";

/** Orvel as the desktop process has opened it for somebody. */
export interface OpenedView extends OrvelDesktopView {
  identity: DesktopOrvelIdentity;
}

export function identityNow(): DesktopOrvelIdentity | null {
  const session = currentSession();
  return session && { userId: session.user.id, accessToken: session.accessToken };
}

/** Has the desktop process open Orvel for whoever is signed in; null when that is nobody. */
export async function openView(returnTo: string): Promise<OpenedView | null> {
  const [session, identity] = [currentSession(), identityNow()];
  if (!session || !identity) return null;
  const view = await mainBridgeClient.call(MAIN_CHANNELS.ORVEL_DESKTOP_OPEN, {
    ...identity,
    viewer: viewerOf(session.user),
    theme: readThemePreference(),
    returnTo,
  });
  return { ...view, identity };
}

let early: Promise<OpenedView | null> | null = null;

/** Has Orvel opened while the tab's page is still being put together. */
export function openViewEarly(returnTo: string): void {
  // The page asks again, and tells what is wrong then.
  early = openView(returnTo).catch(() => null);
}

/** What was opened early, for the first who asks. */
export async function takeEarlyView(): Promise<OpenedView | null> {
  const taken = early;
  early = null;
  return taken;
}
