export { uniqueLayerName } from "./layer-names";
