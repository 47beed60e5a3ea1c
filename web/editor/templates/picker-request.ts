import { projectSignal } from "@ground/basics";
import type { ManifestParam } from "@templates/registry/controls";

/** A part of a template for which somebody wants another picture. */
interface PickerRequest {
  host: number;
  part: string;
}

/** It was pressed on the canvas; the field in the panel that sets its picture takes the request over. */
export const [templatePickerRequest, setTemplatePickerRequest] = projectSignal<PickerRequest | null>(null);

/** Whether it is for a control of a template. */
export function isPickerRequestedFor(host: number, control: ManifestParam): boolean {
  const request = templatePickerRequest();
  return request?.host === host && "part" in control && control.part === request.part;
}
