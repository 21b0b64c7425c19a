const COLOUR_REF = /var\(\s*(--[\w-]+)\s*(?:,((?:[^()]|\([^()]*\))*))?\)/g;
const DEEPEST_REF = 4;
const SVG = "http://www.w3.org/2000/svg";

/** Replaces each `var(--name, fallback)` with its value. */
export function resolveColourRefs(text: string, lookup: (name: string) => string): string {
  let resolved = text;
  for (let pass = 0; pass < DEEPEST_REF && resolved.includes("var("); pass++) {
    resolved = resolved.replace(
      COLOUR_REF,
      (_, name: string, fallback?: string) => lookup(name).trim() || fallback?.trim() || "currentColor",
    );
  }
  return resolved;
}

export function resolverFor(styleRoot: Element) {
  const style = getComputedStyle(styleRoot);
  return (text: string) => resolveColourRefs(text, (name) => style.getPropertyValue(name));
}

/** Returns a copy that doesn't need a stylesheet. Styles that come from classes are lost. */
export function serializeChartSvg(
  svg: SVGSVGElement,
  { styleRoot = svg, background }: { styleRoot?: Element; background?: string } = {},
) {
  const resolve = resolverFor(styleRoot);
  const shown = svg.getBoundingClientRect();
  const [, , boxWidth, boxHeight] = (svg.getAttribute("viewBox") ?? "").split(/[\s,]+/).map(Number);
  const width = Math.round(shown.width || boxWidth || Number(svg.getAttribute("width")) || 320);
  const height = Math.round(shown.height || boxHeight || Number(svg.getAttribute("height")) || 160);

  const copy = document.importNode(svg, true);
  copy.setAttribute("width", `${width}`);
  copy.setAttribute("height", `${height}`);
  if (background) {
    const ground = document.createElementNS(SVG, "rect");
    for (const [name, value] of Object.entries({
      x: "0",
      y: "0",
      width: "100%",
      height: "100%",
      fill: background,
    }))
      ground.setAttribute(name, value);
    copy.prepend(ground);
  }
  for (const element of [copy, ...copy.querySelectorAll("*")]) {
    element.removeAttribute("class");
    for (const attribute of element.attributes) {
      if (attribute.value.includes("var(")) attribute.value = resolve(attribute.value);
    }
  }
  return { markup: new XMLSerializer().serializeToString(copy), width, height };
}
