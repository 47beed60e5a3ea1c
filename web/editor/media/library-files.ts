import { accountMedia } from "@canvas/clipboard";
import { provide } from "@ground/basics";
import { libraryAssets } from "../dropped-media";

// Files of the account's library, in whichever way they come into the project. What loads them comes with the first one.
const library = () => import("@library/account");

provide(accountMedia, {
  importLibraryAsset: async (world, row) => (await library()).pullLibraryAsset(world, row),
});
provide(libraryAssets, {
  pull: async (world, id) => (await library()).resolveProjectAsset(world, id),
});
