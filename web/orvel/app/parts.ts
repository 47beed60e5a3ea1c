import type { Component } from "solid-js";
import { CreateBoardDialog } from "../boards/create-dialog";
import { SavePicker } from "../boards/save-popover";
import { TileSaveButton } from "../boards/tile-save";
import type { MediaItem } from "../client";
import { MediaDialogs } from "../media/panel/dialogs";
import { Organise } from "../organise";
import { BoardNotices } from "../profile/board-notices";
import { BoardSettings } from "../profile/board-settings";
import { FollowNotices } from "../profile/follow-notices";
import { OwnProfileLink, TileOwner } from "../profile/links";
import { ProfileLater } from "../profile/pending";
import { profileAddress } from "../root/address";
import { laterView } from "../root/later-view";
import type { OrvelView } from "../root/view";
import { SearchField } from "../search/field";
import { SimilarImagesButton } from "../search/image-mode";
import { SearchPageLink, searchPageView } from "../search/page";
import { resultsView } from "../search/results";
import { UploadButton, UploadMenuButton } from "../uploads/buttons";
import { Uploads } from "../uploads/overlays";
import { boardView } from "./board-view";
import { PhoneNotices } from "./phone-notices";

/** Each new part of Orvel is a folder beside this one, and a line in one of these tables. */

export const ORVEL_VIEWS: readonly OrvelView[] = [
  {
    bar: { label: "Feed", icon: "view.list" },
    component: laterView(async () => (await import("../feed/view")).FeedPage),
    path: (routes) => routes.feed(),
    shows: (path, routes) => routes.match.feed.test(path),
    carry: "feed",
  },
  {
    bar: { label: "Space", icon: "space-3d" },
    component: laterView(async () => (await import("../space/view")).SpaceView),
    path: (routes) => routes.space(),
    shows: (path, routes) => routes.match.space.test(path),
    carry: "space",
  },
  { ...profileAddress, component: ProfileLater },
  boardView,
  resultsView,
  searchPageView,
];

export const VIEWS_IN_BARS = ORVEL_VIEWS.flatMap((view) => (view.bar ? { view, ...view.bar } : []));

/** Dialogs, popovers and notices. They stand there always, and show themselves when there is a reason. */
export const ORVEL_OVERLAYS: readonly Component[] = [
  SavePicker,
  CreateBoardDialog,
  BoardNotices,
  BoardSettings,
  FollowNotices,
  Uploads,
  MediaDialogs,
  Organise,
];

/** What lies on a picture of the wall, such as a button that saves it. */
export const TILE_ACTIONS: readonly Component<{ item: MediaItem }>[] = [TileSaveButton, TileOwner];

/** Beside an open picture, before the button that saves it. */
export const MEDIA_ACTIONS: readonly Component<{ item: MediaItem }>[] = [SimilarImagesButton];

/** In the middle of the bar at the top. */
export const BAR_FIELDS: readonly Component[] = [SearchField];
/** At its end. */
export const BAR_ACTIONS: readonly Component[] = [UploadButton, OwnProfileLink];
/** At the end of the bar on a phone. */
export const PHONE_BAR_ACTIONS: readonly Component<{ class: string }>[] = [
  SearchPageLink,
  UploadMenuButton,
  PhoneNotices,
  OwnProfileLink,
];
