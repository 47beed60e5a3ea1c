/*
 * Ties the stored theme preference to Kobalte's color mode and to Solid signals. Kobalte reads and
 * writes it through `storage`, while `PreferenceBridge` passes on changes made elsewhere.
 */
import { ColorModeProvider, type ColorModeStorageManager, useColorMode } from "@kobalte/core/color-mode";
import { type Accessor, createSignal, onCleanup, type ParentProps } from "solid-js";
import {
  readThemePreference,
  type VelkTheme,
  watchThemePreference,
  writeThemePreference,
} from "./preference";

export function useThemePreference(): Accessor<VelkTheme> {
  const [preference, setPreference] = createSignal(readThemePreference());
  onCleanup(watchThemePreference(setPreference));
  return preference;
}

const storage: ColorModeStorageManager = {
  type: "localStorage",
  ssr: false,
  get: readThemePreference,
  set: writeThemePreference,
};

/** Puts the preference on the document root and keeps it there while other pages change it. */
export function ThemePreferenceProvider(props: ParentProps<{ initialColorMode?: VelkTheme }>) {
  return (
    <ColorModeProvider initialColorMode={props.initialColorMode ?? "system"} storageManager={storage}>
      <PreferenceBridge />
      {props.children}
    </ColorModeProvider>
  );
}

/**
 * Stands inside the provider because `useColorMode` needs its context. Setting the mode writes the
 * preference again, but the watcher has already noted that value, so no loop starts.
 */
function PreferenceBridge() {
  const { setColorMode } = useColorMode();
  onCleanup(watchThemePreference(setColorMode));
  return null;
}
