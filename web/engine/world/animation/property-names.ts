/** How animated properties are called, in the timeline's rows and to those who hear the panels. */
const NAMES: Readonly<Record<string, string>> = {
  "position.x": "Position X",
  "position.y": "Position Y",
  "anchor.x": "Anchor X",
  "anchor.y": "Anchor Y",
  "offset.x": "Offset X",
  "offset.y": "Offset Y",
  rotation: "Rotation",
  "scale.x": "Scale X",
  "scale.y": "Scale Y",
  scale: "Scale",
  "skew.x": "Skew X",
  "skew.y": "Skew Y",
  width: "Width",
  height: "Height",
  opacity: "Opacity",
  blur: "Blur",
  volume: "Volume",
  "effect.value": "Amount",
  "stroke.width": "Weight",
  "stroke.dash": "Dash",
  "stroke.dashGap": "Gap",
  "stroke.dashOffset": "Dash offset",
  "trim.start": "Trim start",
  "trim.end": "Trim end",
  "trim.offset": "Trim offset",
  "textPath.offset": "Path offset",
  vertexRadius: "Corner radius",
  "mixedVertexRadius.topLeft": "Top left radius",
  "mixedVertexRadius.topRight": "Top right radius",
  "mixedVertexRadius.bottomRight": "Bottom right radius",
  "mixedVertexRadius.bottomLeft": "Bottom left radius",
  "stop.offset": "Position",
  "stop.opacity": "Opacity",
  "textStyle.fontSize": "Font size",
  "textStyle.letterSpacing": "Letter spacing",
  "textStyle.leading": "Line height",
  color: "Colour",
  "stop.color": "Colour",
  path: "Path",
  chars: "Text",
  "textAnimator.progress": "Progress",
};

/**
 * Gives the label from the table or, for a property that is not listed, builds one from the last
 * part of its name. For example, "shadow.blurRadius" is cut to "blurRadius", split and lowered to
 * "blur radius", and returned as "Blur radius".
 */
export function propertyLabel(property: string): string {
  // A plain look-up would also find inherited members, such as "constructor", and return something
  // that is not a label.
  if (Object.hasOwn(NAMES, property)) return NAMES[property]!;
  const last = property.split(".").at(-1) ?? property;
  // A space goes in only where a small letter or digit meets a capital, so a run of capitals stays
  // one word.
  const words = last.replace(/([a-z0-9])([A-Z])/g, "$1 $2").toLowerCase();
  // An empty property passes through as an empty label, since charAt gives an empty string there.
  return words.charAt(0).toUpperCase() + words.slice(1);
}
