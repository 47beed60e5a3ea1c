import { signMediaUrls } from "@engine/cloud/studio";
import { libraryFontsOf, setFontLibrary } from "@engine/text/fonts";
import { signSharedMediaUrls } from "../share/client";
import { activeShareToken } from "../share/token";

setFontLibrary({
  fontsOf: libraryFontsOf,
  async signUrl(key) {
    const token = activeShareToken();
    return (await (token ? signSharedMediaUrls(token, [key]) : signMediaUrls([key]))).get(key);
  },
});
