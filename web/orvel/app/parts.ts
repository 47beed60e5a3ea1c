import type { IconName } from "@ui/icons";
import type { Component } from "solid-js";
import { SavePicker } from "../boards/save-popover";
import { TileSaveButton } from "../boards/tile-save";
import type { MediaItem } from "../client";
import type { ViewAddress } from "./place";

/** A page of Orvel in the wall's place. */
export interface OrvelView extends ViewAddress {
  /** Its name in the bars; without one it is reached from elsewhere. */
  label?: string;
  icon?: IconName;
  component: Component;
}

/** Each new part of Orvel is a folder beside this one, and a line in one of these tables. */

export const ORVEL_VIEWS: readonly OrvelView[] = [];

/** Dialogs, popovers and notices. They stand there always, and show themselves when there is a reason. */
export const ORVEL_OVERLAYS: readonly Component[] = [SavePicker];

/** What lies on a picture of the wall, such as a button that saves it. */
export const TILE_ACTIONS: readonly Component<{ item: MediaItem }>[] = [TileSaveButton];

/** In the middle of the bar at the top. */
export const BAR_FIELDS: readonly Component[] = [];
/** At its end. */
export const BAR_ACTIONS: readonly Component[] = [];
