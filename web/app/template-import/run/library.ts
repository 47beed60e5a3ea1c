import { libraryListingStore } from "@library/account";
import { findFontFile, findLogoFile, type ImportLibrary, indexLibrary, isInline } from "../build/media";
import { activeCards } from "../build/plan";
import type { ImportBackground, V1ImportPlan } from "../read/record";

/** All files of the person's library as they are now. Rejects when they can't be listed. */
export async function readLibrary(): Promise<ImportLibrary> {
  const release = libraryListingStore.mount();
  try {
    await libraryListingStore.refresh();
    const [listing, error] = [libraryListingStore.listing(), libraryListingStore.error()];
    if (error || !listing || listing.truncated)
      throw new Error(`The library can't be listed: ${error ?? "no answer"}`);
    return indexLibrary(listing.rows);
  } finally {
    release();
  }
}

/** The family that stands in for a font whose file is gone. */
const FALLBACK_FONT = "Inter";

/** A plan without the files that the person has deleted since. A reel keeps its cards: its devices need them. */
export function trimPlanToLibrary(plan: V1ImportPlan, library: ImportLibrary): V1ImportPlan {
  const { template } = plan;
  const isThere = ({ rowId }: { rowId: string }) => library.byId.has(rowId);
  const withFile = (background: ImportBackground): ImportBackground => {
    if (background.kind !== "media" || library.byPath.has(background.key ?? "")) return background;
    return { kind: "solid", color: background.backdropColor ?? "#000000" };
  };
  const fonts = plan.fonts.filter((font) => findFontFile(library, font));
  const isReel = template.kind === "mockup-reel";
  return {
    ...plan,
    template: isReel
      ? {
          ...template,
          shots: template.shots.map((shot) => ({ ...shot, background: withFile(shot.background) })),
        }
      : template,
    fonts,
    texts: plan.texts.map((text) => {
      const hasFont =
        !text.customFont ||
        fonts.some(({ family, weight }) => family === text.fontFamily && weight === text.fontWeight);
      return hasFont ? text : { ...text, fontFamily: FALLBACK_FONT, customFont: false };
    }),
    logos: plan.logos.filter((logo) => isInline(logo) || findLogoFile(library, logo)),
    audio: plan.audio.filter(isThere),
    background: withFile(plan.background),
    cards: isReel ? plan.cards : (plan.cards?.filter(isThere) ?? null),
  };
}

/** How many files are missing that a template can't do without. */
export const countMissingMedia = (plan: V1ImportPlan, library: ImportLibrary): number =>
  activeCards(plan).filter(({ rowId }) => !library.byId.has(rowId)).length;
