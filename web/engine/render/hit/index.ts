export {
  findRootShapeAt,
  flatPlane,
  hitTestAt,
  hitTestEntity,
  isPointInEntityBox,
  toFlatPlane,
} from "./hit-test";
