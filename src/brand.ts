import type { Ground } from "./ground";

export interface DesktopBrand {
  name: string;
  /** The folder's name keeps existing local data; it is never shown. */
  userDataDirectory: string;
  bundleId: string;
  /** Of links that open the application. */
  scheme: string;
  /** The release feed's channel. */
  feed: string;
}

const BUNDLE_PREFIX = import.meta.env.VITE_BUNDLE_PREFIX || "app.velk";

const PRODUCTION_BRAND: DesktopBrand = {
  name: "Velk",
  userDataDirectory: "Velk",
  bundleId: `${BUNDLE_PREFIX}.studio`,
  scheme: "velk",
  feed: "desktop",
};

const STAGING_BRAND: DesktopBrand = {
  name: "Velk Staging",
  userDataDirectory: "Velk Staging",
  bundleId: `${BUNDLE_PREFIX}.studio.staging`,
  scheme: "velk-staging",
  feed: "desktop-staging",
};

/** Fixed when the application is built. */
export const DESKTOP_CHANNEL = import.meta.env.VITE_DESKTOP_CHANNEL === "staging" ? "staging" : "production";

export const DESKTOP_BRAND = DESKTOP_CHANNEL === "staging" ? STAGING_BRAND : PRODUCTION_BRAND;

export const configureDesktopBrand = (ground: Ground): void =>
  ground.identify({ name: DESKTOP_BRAND.name, dataFolder: DESKTOP_BRAND.userDataDirectory });
