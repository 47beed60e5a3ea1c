import { signMediaUrls } from "@engine/cloud/studio";
import { libraryFontsOf, setFontLibrary } from "@engine/text/fonts";

setFontLibrary({
  fontsOf: libraryFontsOf,
  signUrl: async (key) => (await signMediaUrls([key])).get(key),
});
