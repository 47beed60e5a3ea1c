import { ORVEL_DESKTOP_PAGE_CHANNEL } from "@contracts/orvel-desktop";
import { ORVEL_ORGANISE_PAGE, type OrvelOrganiseOut } from "@contracts/orvel-organise";

declare global {
  interface Window {
    /** What the desktop application can do around this page. */
    readonly velkOrvelDesktop?: {
      /** This page may run. */
      readonly solidEnabled?: boolean;
      /** Films may be chosen from the media library, too. */
      readonly libraryVideosEnabled?: boolean;
      readonly organiseEnabled?: boolean;
      readonly organiseDock?: boolean;
      readonly organiseDockActions?: boolean;
    };
  }
}

/** Whether the person can chat with an assistant about their boards: beside this page, or only after an update or elsewhere. */
export function organiseDesktopMode(): "mac" | "update" | "browser" {
  const desktop = window.velkOrvelDesktop;
  if (!desktop) return "browser";
  return desktop.organiseEnabled === true ? "mac" : "update";
}
/** Whether the chat can have its place within this page, and the bar of its actions, too. */
export const hasChatDock = (): boolean =>
  organiseDesktopMode() === "mac" && window.velkOrvelDesktop?.organiseDock === true;
export const hasChatActions = (): boolean =>
  hasChatDock() && window.velkOrvelDesktop?.organiseDockActions === true;

export const postOrganiseOut = (message: OrvelOrganiseOut): void =>
  window.postMessage(
    { channel: ORVEL_DESKTOP_PAGE_CHANNEL, type: ORVEL_ORGANISE_PAGE.out, message },
    location.origin,
  );
