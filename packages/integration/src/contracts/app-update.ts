export const APP_UPDATE_CHANNELS = {
  APP_UPDATE_STATE: "velk:app-update-state",
  APP_UPDATE_RESTART: "velk:app-update-restart",
  APP_UPDATE_LATER: "velk:app-update-later",
  APP_UPDATE_CHANGED: "velk:app-update-changed",
} as const;

export interface AppUpdateState {
  /** The downloaded version's label; null before a download has finished. */
  version: string | null;
  dismissed: boolean;
}

/** "Velk 1.4.2 " gives "v1.4.2"; a name that ends in no version comes back trimmed. */
export function updateVersionLabel(name: string): string {
  const match = /v?(\d+\.\d+\.\d+\S*)\s*$/.exec(name);
  return match ? `v${match[1]}` : name.trim();
}
