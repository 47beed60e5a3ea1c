/*
 * Turns each post and story layout into a frame entry whose placing and preview modules are
 * imported only when someone places or previews it, so neither loads with the list.
 */
import type { DrawnFrame } from "./ready-frame";
import { POST_LAYOUTS, type SocialLayout, STORY_LAYOUTS } from "./social-layouts";

const frameOf = (layout: SocialLayout): DrawnFrame => {
  const { slug, name, width, height } = layout;
  return {
    ...{ slug, name, width, height },
    place: async (world, point) =>
      (await import("./social")).velkPlacePresentation(world, slug, point ?? null),
    preview: async (photos) => (await import("./social-preview")).openSocialPreview(layout, photos),
  };
};

export const POST_FRAMES = POST_LAYOUTS.map(frameOf);
export const STORY_FRAMES = STORY_LAYOUTS.map(frameOf);
