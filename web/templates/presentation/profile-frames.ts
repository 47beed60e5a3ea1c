import type { StoredFrame } from "./ready-frame";

const profile = (slug: string, name: string, width: number, height: number): StoredFrame => {
  const files = {
    "bundled:instagram-profile-02-photo": new URL("./instagram-profile-02-photo.jpg", import.meta.url).href,
  };
  return {
    ...{ slug, name, width, height, files, seconds: 0, still: 0 },
    load: async () => (await import("./profile-documents")).PROFILES[slug],
    async place(world, point) {
      const [{ PROFILES }, { placeWithPhotos }] = await Promise.all([
        import("./profile-documents"),
        import("./place-with-photos"),
      ]);
      return placeWithPhotos(world, PROFILES[slug], name, files, point);
    },
  };
};

/** Frames that show an account. */
export const PROFILE_FRAMES: readonly StoredFrame[] = [
  profile("instagram-profile-01", "Instagram Profile 01", 1080, 1440),
  profile("instagram-profile-02", "Instagram Profile 02", 1440, 1080),
];
