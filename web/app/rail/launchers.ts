/*
 * Lists the applications with their names, links and descriptions, and derives from that list the
 * ones to offer under the current settings. The dashboard's order is the order written here, while
 * the tool rail sorts the result by its own table.
 */
import { isFeatureOff } from "@ground/settings";
import type { AppKey } from "@ui/icons";
import { type OrvelOptIn, orvelLink } from "../root/orvel-opt-in";

export interface AppLauncher {
  id: AppKey;
  name: string;
  link: string;
  description: string;
}

/**
 * Each id is also the end of a setting's name: with `home.launcher-stock` off, the stock entry
 * drops out. Entries are shared, so the one link that depends on the opt-in is changed on a copy.
 */
export const APP_LAUNCHERS: readonly AppLauncher[] = [
  { id: "studio", name: "Studio", link: "/projects", description: "Design and animate your projects" },
  {
    id: "image",
    name: "Image",
    link: "/production?mode=image",
    description: "Generate production-ready images",
  },
  {
    id: "video",
    name: "Video",
    link: "/production?mode=video",
    description: "Generate production-ready videos",
  },
  { id: "stock", name: "Stock", link: "/stock", description: "Explore the Velk stock library" },
  { id: "orvel", name: "Orvel", link: "/orvel", description: "Explore and save inspiration" },
  { id: "library", name: "Media library", link: "/library", description: "Browse all your media" },
  {
    id: "recorder",
    name: "Recorder",
    link: "/record",
    description: "Record your screen, framed for the canvas",
  },
];

/** Those that this build has. */
export const dashboardLaunchers = (orvel?: OrvelOptIn): AppLauncher[] =>
  APP_LAUNCHERS.filter(({ id }) => !isFeatureOff(`home.launcher-${id}`)).map((app) =>
    app.id === "orvel" ? { ...app, link: orvelLink(orvel) } : app,
  );
