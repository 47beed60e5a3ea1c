/*
 * Hooks the font library up to signed file addresses, using the share token when one is active and
 * the studio service otherwise.
 */
import { libraryFontsOf, setFontLibrary } from "@document/fonts";
import { signMediaUrls } from "@service/studio";
import { signSharedMediaUrls } from "../share/client";
import { activeShareToken } from "../share/token";

setFontLibrary({
  fontsOf: libraryFontsOf,
  async signUrl(key) {
    const token = activeShareToken();
    return (await (token ? signSharedMediaUrls(token, [key]) : signMediaUrls([key]))).get(key);
  },
});
