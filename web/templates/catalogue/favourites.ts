import { createPreferenceList } from "@ground/settings";

const favourites = createPreferenceList("favoriteTemplates", {
  isEntry: (key): key is string => typeof key === "string",
});

/** The templates that the person likes, in the order in which they came to like them. Reactive. */
export const favouriteTemplates = favourites.value;

export const isFavouriteTemplate = (key: string): boolean => favouriteTemplates().includes(key);

/** Answers whether it is a favourite now. */
export function toggleFavouriteTemplate(key: string): boolean {
  const isOn = !isFavouriteTemplate(key);
  if (isOn) favourites.put(key, "last");
  else favourites.remove(key);
  return isOn;
}
