/**
 * Turns a chart's SVG in the page into markup that can be drawn without the page's stylesheet. The
 * measuring and the colour lookup use the live elements, while changes are made only to an
 * imported copy. `resolveColourRefs` works on plain text with any lookup; `createColorResolver`
 * ties it to the computed style of one element.
 */
const COLOUR_REF = /var\(\s*(--[\w-]+)\s*(?:,((?:[^()]|\([^()]*\))*))?\)/g;
const MAX_REF_DEPTH = 4;
const SVG_NAMESPACE = "http://www.w3.org/2000/svg";

/** Replaces each `var(--name, fallback)` with its value. */
export function resolveColourRefs(text: string, lookup: (name: string) => string): string {
  let resolved = text;
  // A fallback may hold one level of brackets, so deeper nesting resolves from the inside out:
  // with no values set, `var(--a, var(--b, var(--c, red)))` becomes `var(--a, var(--c, red))`,
  // then `var(--c, red)`, then `red`.
  for (let pass = 0; pass < MAX_REF_DEPTH && resolved.includes("var("); pass++) {
    resolved = resolved.replace(
      COLOUR_REF,
      (_, name: string, fallback?: string) => lookup(name).trim() || fallback?.trim() || "currentColor",
    );
  }
  return resolved;
}

export function createColorResolver(styleRoot: Element) {
  const style = getComputedStyle(styleRoot);
  return (text: string) => resolveColourRefs(text, (name) => style.getPropertyValue(name));
}

/** Returns a copy that doesn't need a stylesheet. Styles that come from classes are lost. */
export function serializeChartSvg(
  svg: SVGSVGElement,
  { styleRoot = svg, background }: { styleRoot?: Element; background?: string } = {},
) {
  const resolveColors = createColorResolver(styleRoot);
  const bounds = svg.getBoundingClientRect();
  const [, , boxWidth, boxHeight] = (svg.getAttribute("viewBox") ?? "").split(/[\s,]+/).map(Number);
  const width = Math.round(bounds.width || boxWidth || Number(svg.getAttribute("width")) || 320);
  const height = Math.round(bounds.height || boxHeight || Number(svg.getAttribute("height")) || 160);

  const copy = document.importNode(svg, true);
  copy.setAttribute("width", `${width}`);
  copy.setAttribute("height", `${height}`);
  if (background) {
    const backgroundRect = document.createElementNS(SVG_NAMESPACE, "rect");
    for (const [name, value] of Object.entries({
      x: "0",
      y: "0",
      width: "100%",
      height: "100%",
      fill: background,
    }))
      backgroundRect.setAttribute(name, value);
    // Goes first so it is painted beneath the chart, and before the loop so a `var()` in its fill
    // is resolved too.
    copy.prepend(backgroundRect);
  }
  for (const element of [copy, ...copy.querySelectorAll("*")]) {
    element.removeAttribute("class");
    for (const attribute of element.attributes) {
      if (attribute.value.includes("var(")) attribute.value = resolveColors(attribute.value);
    }
  }
  return { markup: new XMLSerializer().serializeToString(copy), width, height };
}
