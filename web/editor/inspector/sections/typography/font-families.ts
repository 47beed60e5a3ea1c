/*
 * Gathers the font families a picker can offer, from the Google catalogue and from the computer,
 * and derives the weights of the chosen one. The permission state drives the local list, while the
 * chosen family drives the loading of installed faces. Weights come from the first source that
 * knows the family: the built-in table, then the Google catalogue, then the installed faces.
 */
import {
  BUILT_IN_FONTS,
  FONT_WEIGHT_NAMES,
  googleFamilyWeightOptions,
  googleFontCatalog,
  isBuiltInFont,
  listLocalFontFamilies,
  loadGoogleFontCatalog,
  loadInstalledFamilyFaces,
  localFamilyWeightOptions,
  onFontFacesLoaded,
  onGoogleCatalogLoaded,
  resetLocalFontCaches,
  type WeightOption,
} from "@document/fonts";
import { readPermission, usePermissionState } from "@ui/controls";
import { toast } from "@ui/kit";
import { createMemo, createResource, createSignal, onCleanup, onMount, untrack } from "solid-js";

const hasLocalFontQuery = () => "queryLocalFonts" in globalThis;
const tellUnreadable = () =>
  toast.error("Velk can’t read your local fonts", {
    description: "Allow font access in your browser’s site settings.",
  });

/**
 * Builds a new array on each call, so setting the signal below notifies its readers even when the
 * names are the same.
 */
const googleFamilies = () => [...(googleFontCatalog()?.keys() ?? [])];

/** The families of the web and of the computer, and the weights of the one that is chosen. */
export function useFontFamilies(chosen: () => string | undefined) {
  const permission = usePermissionState("local-fonts");
  const [localFonts, { refetch: readLocalFonts }] = createResource(
    permission,
    async (state): Promise<string[]> => {
      // An empty list instead of a failure, so a permission that is withdrawn also empties the
      // group.
      if (state !== "granted") return [];
      try {
        return (await listLocalFontFamilies()).map(({ family }) => family);
      } catch {
        tellUnreadable();
        return [];
      }
    },
    { initialValue: [] },
  );

  const [googleFonts, setGoogleFonts] = createSignal(googleFamilies());
  onCleanup(onGoogleCatalogLoaded(() => setGoogleFonts(googleFamilies())));
  // Without the list its group is missing, and that is all.
  loadGoogleFontCatalog().catch(() => {});

  const isInstalled = (family: string | undefined): family is string =>
    family !== undefined && !isBuiltInFont(family) && !googleFontCatalog()?.has(family);
  const [faces, { refetch: readFaces }] = createResource(
    () => {
      // Read only to be tracked. Until the catalogue is there, one of its families passes for an
      // installed one; its arrival has to run this test again.
      googleFonts();
      const family = chosen();
      return isInstalled(family) ? family : undefined;
    },
    (family) => loadInstalledFamilyFaces(family).catch(() => null),
    { initialValue: null },
  );
  onMount(() =>
    onCleanup(
      onFontFacesLoaded((family) => {
        if (family === untrack(chosen) && isInstalled(family) && !faces.latest) void readFaces();
      }),
    ),
  );
  const weights = createMemo((): readonly WeightOption[] => {
    googleFonts();
    const family = chosen();
    if (family === undefined) return [];
    const builtIn = BUILT_IN_FONTS[family];
    if (builtIn) {
      // Drops empty weights and labels the rest in one pass; a weight without a name is labelled
      // with its own value.
      return builtIn.weights.flatMap((value) =>
        value ? [{ value, label: FONT_WEIGHT_NAMES[value] ?? value }] : [],
      );
    }
    const google = googleFontCatalog()?.get(family);
    if (google) return googleFamilyWeightOptions(google);
    return faces.latest ? localFamilyWeightOptions(faces.latest) : [];
  });

  return {
    googleFonts,
    // The latest value keeps the previous list on show while a new read is running.
    localFonts: () => localFonts.latest,
    weights,
    /** Looks again which fonts the computer has, where that is allowed. */
    refreshLocalFonts() {
      // Stops before any query unless access is already granted, so merely opening the picker
      // doesn't ask for it.
      if (permission() !== "granted") return;
      resetLocalFontCaches();
      void readLocalFonts();
    },
    async grantAccess() {
      if (!hasLocalFontQuery()) {
        toast.error("This browser doesn’t support local fonts");
        return;
      }
      try {
        // Queries whatever the permission state is, unlike the resource above, which returns an
        // empty list until access is granted.
        const families = await listLocalFontFamilies();
        // Where the person refuses, or has refused before, the browser tells of no fonts and of no failure.
        if (!families.length && (await readPermission("local-fonts")) === "denied") {
          tellUnreadable();
          return;
        }
        // The caches go first, so that neither read is answered from what was stored before
        // access. Should the permission signal still lag, the list comes back empty, and the later
        // change of state reads it again.
        resetLocalFontCaches();
        await Promise.all([readLocalFonts(), readFaces()]);
      } catch {
        tellUnreadable();
      }
    },
  };
}
