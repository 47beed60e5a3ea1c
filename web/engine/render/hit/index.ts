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
