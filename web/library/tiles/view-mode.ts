/*
 * Gives all callers one shared signal for the view setting, made on the first call; only a stored
 * "list" differs from "grid".
 */
import { createSettingSignal, pageSettings } from "@ground/settings";

export type MediaViewMode = "grid" | "list";
let setting: ReturnType<typeof createSettingSignal<MediaViewMode>> | undefined;

/** How all views of media list it. */
export const useMediaViewMode = () =>
  (setting ??= createSettingSignal(
    pageSettings().define<MediaViewMode>("mediaView", "grid", (stored) =>
      stored === "list" ? "list" : "grid",
    ),
  ));
