/** Light or dark: what every page of Velk, and what speaks with it from outside, agree on. */

export const VELK_THEME_STORAGE_KEY = "kb-color-mode";
export const LEGACY_ORVEL_THEME_STORAGE_KEY = "velk-orvel:theme";
/** Window event whose detail is the new preference. */
export const VELK_THEME_CHANGED = "velk:theme-changed";
/** Window event by which a page that isn't the application's own asks for the preference in its detail. */
export const VELK_THEME_REQUEST = "velk:theme-request";

export type VelkTheme = "dark" | "light" | "system";

export const isVelkTheme = (value: unknown): value is VelkTheme =>
  value === "dark" || value === "light" || value === "system";

/** What a preference means to somebody whose system is dark or not. */
export const resolveVelkTheme = (theme: VelkTheme, prefersDark: boolean): "dark" | "light" =>
  theme === "system" ? (prefersDark ? "dark" : "light") : theme;
