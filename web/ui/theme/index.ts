export { useColorMode } from "@kobalte/core/color-mode";
export * from "./preference";
export { ThemePreferenceProvider, useThemePreference } from "./provider";
