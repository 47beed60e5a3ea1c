export { isPerformanceShown, togglePerformance } from "./overlay";
