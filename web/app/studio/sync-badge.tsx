import { type SyncStatus, syncStatus } from "@cloud/sync";
import { relativeTimeText } from "@ground/basics";
import { Icon, type IconName } from "@ui/icons";
import { Tooltip, TooltipContent, TooltipTrigger } from "@ui/kit";
import { createEffect, createMemo, createSignal, onCleanup, Show } from "solid-js";

/** Most saves are over before anybody has to know of them. */
const SAVING_BADGE_DELAY_MS = 3000;

interface Badge {
  icon: IconName;
  label: string;
  /** For those who don't see it; the label otherwise. */
  name?: string;
  detail: string;
  isStrong?: boolean;
}

const countFiles = (count: number) => `${count} ${count === 1 ? "file" : "files"}`;

/** Why files are missing, in the order in which it is told. */
const MISSING: Record<string, (one: boolean) => string> = {
  download_failed: (one) =>
    `${one ? "is" : "are"} stored in your account but could not be downloaded to this device.`,
  pending: (one) =>
    `${one ? "has" : "have"} not finished uploading from the device that added ${one ? "it" : "them"}.`,
  sequence: (one) =>
    `${one ? "is an image sequence that stays" : "are image sequences that stay"} on the device that imported ${one ? "it" : "them"}.`,
  too_large: (one) => `${one ? "exceeds" : "exceed"} the 2 GB upload limit.`,
  quota: () => "could not upload because your media storage is full.",
  unreadable: (one) =>
    `could not upload because ${one ? "its original file was" : "their original files were"} unreadable.`,
};

/** What a person is told of their project's way into the account; null while there is nothing to tell. */
export function syncStatusBadge(status: SyncStatus): Badge | null {
  switch (status.kind) {
    case "local":
      if (status.reason === "no-account") {
        return {
          icon: "monitor",
          label: "On this device",
          detail:
            "This project belongs to no account, so it is only on this device. To have it elsewhere, right-click it in the list of projects and choose Add to my account.",
        };
      }
      if (status.reason !== "other-account") return null;
      return {
        icon: "lock-closed-small",
        label: "Other account",
        detail:
          "This project was last saved from a different Velk account on this browser, so it is not being saved to yours. Sign in as that account to continue it.",
        isStrong: true,
      };
    case "saving":
      return { icon: "spinner-loader", label: "Saving", detail: "Saving to your account…" };
    case "waiting":
      return {
        icon: "clock",
        label: "Waiting",
        detail:
          "Another device changed this project. Its changes come in, and yours go to your account, as soon as nothing plays and nothing is being edited. Your work is safe in this browser.",
      };
    case "uploading": {
      const name = `Uploading ${status.done} of ${countFiles(status.total)}`;
      return {
        icon: "spinner-loader",
        label: `${status.done}/${status.total}${status.percent === undefined ? "" : ` | ${status.percent}%`}`,
        name,
        detail: `${name}. The project is saved. Its media is still uploading — until it finishes, opening this project on another device will be missing those files.`,
      };
    }
    case "loading": {
      const name = `Loading ${status.done} of ${countFiles(status.total)}`;
      return {
        icon: "spinner-loader",
        label: name,
        detail: `${name} from your account. You can edit meanwhile.`,
      };
    }
    case "saved": {
      const reasons = Object.entries(MISSING).flatMap(([reason, tell]) => {
        const count = [...status.missing.values()].filter((one) => one === reason).length;
        return count > 0 ? [{ count, text: `${countFiles(count)} ${tell(count === 1)}` }] : [];
      });
      if (reasons.length === 0) return null;
      const total = reasons.reduce((sum, { count }) => sum + count, 0);
      const ago = relativeTimeText(new Date(status.at).toISOString());
      return {
        icon: "alert-warning",
        label: `Saved | ${countFiles(total)} unavailable`,
        detail: [
          `Project changes were saved to your account ${ago}.`,
          ...reasons.map(({ text }) => text),
        ].join(" "),
        isStrong: true,
      };
    }
    case "offline":
      return {
        icon: "alert-warning",
        label: "Offline",
        detail:
          "No connection. Your work is safe in this browser and will be saved when you are back online.",
        isStrong: true,
      };
    case "deleted":
      return {
        icon: "alert-warning",
        label: "Deleted",
        detail: "This project was deleted on another device, so it is no longer being saved.",
        isStrong: true,
      };
    case "locked":
      return status.reason === "teammate"
        ? {
            icon: "lock-closed-small",
            label: "Teammate editing",
            detail:
              "Someone else in your team is editing this project, so it is read-only here. It opens for you as soon as they are done.",
            isStrong: true,
          }
        : {
            icon: "lock-closed-small",
            label: "View only",
            detail: "You can look at this team’s projects but not change them. Make your own copy to edit.",
            isStrong: true,
          };
    case "failed":
      return { icon: "alert-warning", label: "Not saved", detail: status.message, isStrong: true };
  }
}

/** Stands beside the project's name when its changes aren't in the account. */
export function SyncStatusIndicator() {
  const [isLong, setIsLong] = createSignal(false);
  createEffect(() => {
    if (syncStatus().kind !== "saving") return void setIsLong(false);
    const timer = setTimeout(() => setIsLong(true), SAVING_BADGE_DELAY_MS);
    onCleanup(() => clearTimeout(timer));
  });
  const badge = createMemo<Badge | null>((before) => {
    if (syncStatus().kind !== "saving" || isLong()) return syncStatusBadge(syncStatus());
    // Another try doesn't mean that all is well.
    return before?.isStrong ? before : null;
  }, null);
  return (
    <Show when={badge()}>
      {(badge) => (
        <Tooltip openDelay={400}>
          <TooltipTrigger
            as="span"
            role="status"
            tabIndex={0}
            aria-label={badge().name ?? badge().label}
            data-strong={badge().isStrong ?? false}
            class="ml-1 flex min-w-4 max-w-36 select-none items-center gap-1 text-muted-foreground text-xs tabular-nums data-[strong=true]:text-foreground"
          >
            <Icon
              name={badge().icon}
              class={badge().icon === "spinner-loader" ? "size-4 shrink-0 animate-spin" : "size-4 shrink-0"}
            />
            <span class="truncate">{badge().label}</span>
          </TooltipTrigger>
          <TooltipContent class="max-w-64">{badge().detail}</TooltipContent>
        </Tooltip>
      )}
    </Show>
  );
}
