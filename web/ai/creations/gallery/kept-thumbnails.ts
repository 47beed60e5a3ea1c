const CACHE = "velk-production-thumbnails-v1";

export const openThumbnails = (): Promise<Cache> => caches.open(CACHE);

/** They are made again for whoever looks at their creations. */
export const forgetThumbnails = (): Promise<boolean> => caches.delete(CACHE);
