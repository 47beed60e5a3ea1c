/** How sliders write their numbers. */
export {
  formatDegrees as degrees,
  formatDegreesExact as exactDegrees,
  formatDegreesTenths as degreeTenths,
  formatFixed2 as hundredths,
  formatFractionAsPercent as shareInPercent,
  formatFrames as frames,
  formatMultiplier as times,
  formatPercent as percent,
  formatPercentRounded as wholePercent,
  formatPercentTenths as percentTenths,
  formatPixels as pixels,
  formatPixelsTenths as pixelTenths,
  formatSeconds as seconds,
} from "@ground/basics";
