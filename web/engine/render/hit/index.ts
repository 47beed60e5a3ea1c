export {
  findRootShapeAt,
  flatPlane,
  hitTestEntity,
  isPointInEntityBox,
  reachesBeyondBounds,
  toFlatPlane,
} from "./hit-test";
