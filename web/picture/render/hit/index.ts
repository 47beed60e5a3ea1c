export {
  findRootShapeAt,
  findSceneAt,
  findScenesAt,
  flatPlane,
  hitTestEntity,
  isPointInEntityBox,
  reachesBeyondBounds,
  toFlatPlane,
} from "./hit-test";
export { hidesWhatIsBehind, isSeen, isSeenAt, layersSeenAt, type PassThroughTest } from "./seen";
