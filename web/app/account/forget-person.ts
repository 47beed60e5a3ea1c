import { forgetPreferencesOf } from "@ground/settings";

/**
 * Removes what parts of the application have kept on this device for one person: it bears their id in its name, or in the
 * address of a file. Projects go by themselves.
 */
export async function forgetPerson(userId: string): Promise<void> {
  forgetPreferencesOf(userId);
  for (const storage of [localStorage, sessionStorage]) {
    for (const name of Object.keys(storage)) if (name.includes(userId)) storage.removeItem(name);
  }
  // Pages that don't come from a safe address have none.
  if (!("caches" in window)) return;
  const { forgetThumbnails } = await import("@ai/creations/gallery/kept-thumbnails");
  await forgetThumbnails();
  for (const name of await caches.keys()) {
    const files = await caches.open(name);
    for (const { url } of await files.keys()) if (url.includes(userId)) await files.delete(url);
  }
}
