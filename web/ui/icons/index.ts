export { APP_COLORS, AppInk, type AppKey, AppMark, appColorVariables, isAppKey } from "./app-mark";
export { Icon, type IconName, isIconName } from "./icon";
export { LivingMark } from "./living-mark";
