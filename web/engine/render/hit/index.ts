export {
  findRootShapeAt,
  flatPlane,
  hitTestEntity,
  isPointInEntityBox,
  toFlatPlane,
} from "./hit-test";
