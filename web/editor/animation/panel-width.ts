/** Of the panels that edit a layer's animations. */
export const PANEL_WIDTH = 296;
