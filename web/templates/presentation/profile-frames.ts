/*
 * Offers the two profile frames with their name and size at hand, while documents and placing code
 * load only on demand. Name and size are repeated from the documents and must match them.
 */
import type { StoredFrame } from "./ready-frame";

const profileFrameBySlug = async (slug: string) => (await import("./profile-documents")).PROFILES[slug];

const profile = (slug: string, name: string, width: number, height: number): StoredFrame => {
  // Both frames carry this map, but only ids that occur in a document's rows are fetched.
  const files = {
    "bundled:instagram-profile-02-photo": new URL("./instagram-profile-02-photo.jpg", import.meta.url).href,
  };
  return {
    ...{ slug, name, width, height, files, seconds: 0, still: 0 },
    load: () => profileFrameBySlug(slug),
    async place(world, point) {
      // Neither import depends on the other, so they load together.
      const [frame, { placeWithPhotos }] = await Promise.all([
        profileFrameBySlug(slug),
        import("./place-with-photos"),
      ]);
      return placeWithPhotos(world, frame, name, files, point);
    },
  };
};

/** Frames that show an account. */
export const PROFILE_FRAMES: readonly StoredFrame[] = [
  profile("instagram-profile-01", "Instagram Profile 01", 1080, 1440),
  profile("instagram-profile-02", "Instagram Profile 02", 1440, 1080),
];
