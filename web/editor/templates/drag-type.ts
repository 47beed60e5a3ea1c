/** Carries the slug of a template that is dragged out of the panel. */
export const TEMPLATE_DRAG_TYPE = "application/x-velk-template";
