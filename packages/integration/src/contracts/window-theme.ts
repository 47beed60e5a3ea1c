/**
 * Names the channel and shapes a report: a light or dark theme beside a preference that may also
 * be "system".
 */
export const WINDOW_THEME_CHANNELS = { WINDOW_THEME: "velk:window-theme" } as const;

export type ThemeName = "light" | "dark";
export type ThemeSource = "system" | ThemeName;

export interface WindowThemeReport {
  theme: ThemeName;
  preference: ThemeSource;
}
