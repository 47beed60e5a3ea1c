/**
 * Makes the DOM nodes of html content and sets their properties one at a time. The names listed
 * here get the SVG namespace, since an SVG shape made as a plain HTML element would not draw;
 * other tags go to createElement.
 */
const SVG_NAMES = new Set(
  "svg g path circle ellipse line polyline polygon defs linearGradient radialGradient stop clipPath mask".split(
    " ",
  ),
);

export function createPageElement(tag: string): Element {
  if (tag === "audio" || tag === "video")
    throw new Error(
      `<${tag}> is not supported as html content; media plays through the <${tag}> composition element outside the html subtree`,
    );
  return SVG_NAMES.has(tag)
    ? document.createElementNS("http://www.w3.org/2000/svg", tag)
    : document.createElement(tag);
}

export function setHtmlContentProperty(element: Element, name: string, value: unknown): void {
  if (name === "style" && typeof value === "object" && value !== null) {
    const { style } = element as HTMLElement;
    for (const [key, one] of Object.entries(value)) {
      // setProperty takes CSS names, so `backgroundColor` becomes `background-color`. A key that
      // is absent from a later object keeps its earlier value; it takes null or undefined to
      // remove one.
      const property = key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
      if (one === null || one === undefined) style.removeProperty(property);
      else style.setProperty(property, String(one));
    }
  } else if (name === "classList") {
    for (const [key, isOn] of Object.entries(Object(value))) element.classList.toggle(key, !!isOn);
  } else if (name === "innerHTML" || name === "textContent") element[name] = String(value ?? "");
  else if (/^on/i.test(name)) throw new Error(`\`${name}\`: nobody can press what a canvas shows`);
  else if (value === null || value === false) element.removeAttribute(name);
  else element.setAttribute(name === "className" ? "class" : name, value === true ? "" : String(value));
}
