export { useColorMode } from "@kobalte/core/color-mode";
export { markPointing } from "./pointing";
export * from "./preference";
export { ThemePreferenceProvider, useThemePreference } from "./provider";
export { ignoreSecondPress } from "./second-press";
