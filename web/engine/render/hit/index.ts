export { findRootShapeAt, hitTestEntity, isPointInEntityBox, registerUnprojection } from "./hit-test";
