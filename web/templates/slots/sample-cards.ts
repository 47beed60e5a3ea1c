/** The pictures that once came with the application: numbered cards took their place. */
export const isSampleCardPath = (image: string): boolean => image.includes("/velk/cards/");
