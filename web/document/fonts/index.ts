export {
  BUILT_IN_FONTS,
  type CatalogueFont,
  catalogFontFileUrl,
  coversBasicLatin,
  FONT_CATEGORIES,
  type FontCategory,
  isBuiltInFont,
  listCatalogFonts,
  loadCatalogueFaces,
  type WebFontFace,
} from "./catalogue";
export {
  FONT_WEIGHT_NAMES,
  fontStyleKey,
  googleFamilyWeightOptions,
  localFamilyWeightOptions,
  parseFontStyleKey,
  type WeightOption,
} from "./choices";
export {
  cssFamilyName,
  cssFontText,
  fontLoadGeneration,
  isFontFaceLoaded,
  onFontFacesLoaded,
  onFontsLoaded,
} from "./document-fonts";
export {
  type FeatureSettings,
  mergeFeatureTexts,
  parseOpenTypeFeatures,
  toggleOpenTypeFeature,
  unsupportedOpenTypeFeatures,
} from "./features";
export {
  isItalicStyleName,
  readFontNameTable,
  readOs2WeightAndSlope,
  readVariableWeightAxis,
  weightFromStyleName,
  weightNumberFromStyleName,
} from "./font-file";
export {
  fetchWebFontFaces,
  type GoogleFont,
  googleFamilySpec,
  googleFontCatalog,
  isFontServiceReachable,
  loadGoogleFontCatalog,
  loadGoogleFontFamily,
  loadGoogleFontPreview,
  onGoogleCatalogLoaded,
} from "./google";
export {
  type InstalledFace,
  type LocalFontFamily,
  listLocalFontFamilies,
  loadInstalledFamilyFaces,
  onLocalFontPermission,
  queryLocalFontPermission,
  resetLocalFontCaches,
} from "./installed";
export {
  bringFont,
  type FontLibrary,
  isFontMissed,
  type LibraryFont,
  libraryFontsOf,
  loadAuthorisedFontFile,
  loadCatalogFont,
  loadFontFamily,
  loadFontWithTimeout,
  loadLibraryFonts,
  loadWorldTextFonts,
  prepareBuiltInFont,
  registerLibraryFont,
  requestFontFace,
  restoreProjectFonts,
  setFontLibrary,
  setFontRecordWriter,
} from "./loading";
export {
  getVariationInstance,
  loadOutlineFont,
  outlineFacesOfFamily,
  outlineGeneration,
  type ResolvedFace,
  resolveLocalFontFace,
  whenOutlineFaceReady,
} from "./outlines";
export { layoutGlyphRun, type ShapedGlyph, type ShapedText } from "./shaping";
