import {
  isVelkTheme,
  LEGACY_ORVEL_THEME_STORAGE_KEY,
  VELK_THEME_CHANGED,
  VELK_THEME_STORAGE_KEY,
  type VelkTheme,
} from "@contracts/theme";

export * from "@contracts/theme";

let lastKnown: VelkTheme = "dark";
/** Wins over storage: set when storage refused a value, or does not show one that was announced. */
let override: VelkTheme | null = null;

/** The stored preference, "dark" when there is none. */
export function readThemePreference(): VelkTheme {
  if (typeof window === "undefined") return "dark";
  if (override) return override;
  try {
    const stored = [VELK_THEME_STORAGE_KEY, LEGACY_ORVEL_THEME_STORAGE_KEY].map((key) =>
      localStorage.getItem(key),
    );
    lastKnown = stored.find(isVelkTheme) ?? "dark";
  } catch {
    // Storage is blocked: what was known last holds.
  }
  return lastKnown;
}

export function writeThemePreference(value: VelkTheme) {
  if (typeof window === "undefined" || !isVelkTheme(value)) return;
  lastKnown = value;
  override = null;
  try {
    if (localStorage.getItem(VELK_THEME_STORAGE_KEY) !== value) {
      localStorage.setItem(VELK_THEME_STORAGE_KEY, value);
    }
  } catch {
    override = value;
  }
  window.dispatchEvent(new CustomEvent(VELK_THEME_CHANGED, { detail: value }));
}

/** Reports each change of the preference, whichever page or process made it. Answers the unsubscriber. */
export function watchThemePreference(report: (value: VelkTheme) => void): () => void {
  let seen = readThemePreference();
  const check = () => {
    const value = readThemePreference();
    if (value === seen) return;
    seen = value;
    report(value);
  };
  const listeners = new AbortController();
  const { signal } = listeners;
  window.addEventListener(
    "storage",
    ({ key }) => {
      if (key !== null && key !== VELK_THEME_STORAGE_KEY && key !== LEGACY_ORVEL_THEME_STORAGE_KEY) return;
      override = null;
      check();
    },
    { signal },
  );
  window.addEventListener(
    VELK_THEME_CHANGED,
    (event) => {
      const value = (event as CustomEvent<unknown>).detail;
      if (isVelkTheme(value)) {
        if (readThemePreference() !== value) override = value;
        lastKnown = value;
      }
      check();
    },
    { signal },
  );
  window.addEventListener("focus", check, { signal });
  window.addEventListener("pageshow", check, { signal });
  document.addEventListener("visibilitychange", check, { signal });
  return () => listeners.abort();
}
