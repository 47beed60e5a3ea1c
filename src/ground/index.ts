export { findChromium, findProgram } from "./browser";
export { Desk, type MenuItem, type Notice, type Question } from "./desk";
export { type Facts, hasDisplay, systemDataFolder } from "./facts";
export type { Floating, FloatingLook } from "./floating";
export { type Ground, type GroundOptions, startGround } from "./ground";
export type { Guest, GuestLook } from "./guest";
export type { BridgeGround } from "./in-page/bridge";
export type { GuestGround } from "./in-page/guest";
export type { KeyPress } from "./in-page/keyboard";
export { findInstallation, type Installation } from "./installation";
export type { Life } from "./life";
export type { ConsoleMessage } from "./page-console";
export type { BeyondFiles, GuestPages } from "./page-server";
export type { Size } from "./page-surface";
export type { PageView, ProcessGone, Sender } from "./page-view";
export type { Hold, Pane } from "./pane";
export type { PermissionAsk } from "./permissions";
export {
  type PointerSample,
  primaryScreen,
  type Rect,
  type ScreenFacts,
  type Screens,
  scaled,
  screenAround,
  type WindowFacts,
} from "./screens";
export { type Signal, signalSource } from "./signal";
export type { Store } from "./store";
export type { UpdateNews, Updates } from "./updates";
