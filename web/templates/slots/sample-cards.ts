/** The pictures that once came with the application: numbered cards took their place. */
export const isSampleCard = (image: string): boolean => image.includes("/velk/cards/");
