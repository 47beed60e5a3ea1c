export {
  findRootShapeAt,
  hitTestEntity,
  isPointInEntityBox,
  registerUnprojection,
  toFlatPlane,
} from "./hit-test";
