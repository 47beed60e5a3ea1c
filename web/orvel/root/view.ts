import type { IconName } from "@ui/icons";
import type { Component } from "solid-js";
import type { ViewAddress } from "./place";

/** A page of Orvel in the wall's place. */
export interface OrvelView extends ViewAddress {
  /** How it stands in the bars of wide and narrow windows; without, it is reached from elsewhere. */
  bar?: { label: string; icon: IconName };
  component: Component;
}
