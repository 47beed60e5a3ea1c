import type { Signal } from "solid-js";
import { createSettingSignal, pageSettings } from "./settings-store";

let kept: Signal<boolean> | undefined;
const choice = () => (kept ??= createSettingSignal(pageSettings().define("templates.fillWithMedia", true)));

/** Whether a template that is added shows the project's pictures at once. Reactive. */
export const fillsNewTemplates = (): boolean => choice()[0]();
export const setFillsNewTemplates = (fills: boolean): void => void choice()[1](fills);
