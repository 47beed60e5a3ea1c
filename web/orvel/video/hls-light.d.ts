/** The library without subtitles and encryption, which films here never have. */
declare module "hls.js/light" {
  export { default } from "hls.js";
}
