import { engineServices, type PerformancePanel } from "@document/loop";
import { provide } from "@ground/basics";
import { createSettingSignal, pageSettings } from "@ground/settings";
import { createEffect, createRoot, onCleanup, type Signal } from "solid-js";
import { showDetails } from "./details";

const settings: Record<string, Signal<boolean>> = {};
const setting = (key: string): Signal<boolean> =>
  (settings[key] ??= createSettingSignal(pageSettings().define(key, false)));
const shown = () => setting("performance.shown");
const expanded = () => setting("performance.details");

/** Whether the canvas shows how many frames it draws. Reactive. */
export const isPerformanceShown = (): boolean => shown()[0]();
export const togglePerformance = (): void => void shown()[1]((is) => !is);

const LOOK =
  "position:absolute;right:12px;z-index:100;margin:0;font:10px/1.4 ui-monospace, Menlo, monospace;color:#8fd3ff;background:rgba(0,0,0,0.65);border-radius:3px;white-space:pre;";

function createToggle(): HTMLButtonElement {
  const toggle = document.createElement("button");
  toggle.type = "button";
  toggle.dataset.velkPerfToggle = "";
  toggle.style.cssText = `${LOOK}top:62px;padding:2px 6px;border:0;cursor:pointer`;
  toggle.addEventListener("click", () => expanded()[1]((is) => !is));
  return toggle;
}

function createDetails(): HTMLElement {
  const details = document.createElement("pre");
  details.dataset.velkPerf = "";
  details.style.cssText = `${LOOK}top:82px;padding:4px 6px;pointer-events:none`;
  return details;
}

/** Shows the frame meter in a container for as long as the person wants it. */
function installPerfOverlay(
  container: Element,
  onPanel: (panel: PerformancePanel | null) => void,
): () => void {
  return createRoot((dispose) => {
    createEffect(() => {
      if (!isPerformanceShown()) return;
      let isHidden = false;
      let meter: HTMLElement | undefined;
      const toggle = createToggle();
      void import("./frame-meter").then(({ createFrameMeter }) => {
        if (isHidden) return;
        const made = createFrameMeter();
        meter = made.element;
        container.append(meter, toggle);
        onPanel(made);
      });
      createEffect(() => {
        const isExpanded = expanded()[0]();
        toggle.textContent = isExpanded ? "details ▾" : "details ▸";
        toggle.setAttribute("aria-expanded", String(isExpanded));
        if (!isExpanded) return;
        const details = createDetails();
        container.append(details);
        const end = showDetails(details);
        onCleanup(() => {
          end();
          details.remove();
        });
      });
      onCleanup(() => {
        isHidden = true;
        meter?.remove();
        toggle.remove();
        onPanel(null);
      });
    });
    return dispose;
  });
}

provide(engineServices, { mountPerformanceOverlay: installPerfOverlay });
