export { orderKeysBetween } from "./order-keys";
export * from "./records";
