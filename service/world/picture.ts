/**
 * Builds the product drawings as SVG text and hands them out as data URLs, so no image files are
 * needed. A request names a shape and a color; the first one for a pair fills the shape's template
 * with the color's hex code, wraps it in a shared background and shadow, and escapes the result
 * for use in a URL. Later requests for that pair get the same string from a cache at module level.
 * The color names double as the words that product titles show, so renaming one changes titles
 * too.
 */
export const COLORS = {
  Black: "#3d4349",
  White: "#dfe3e4",
  Sage: "#8fa88b",
  Navy: "#34507a",
  Terracotta: "#c5704f",
  Sand: "#cdb58f",
  Teal: "#2f8f8b",
  Plum: "#83537f",
  Mustard: "#d5a13a",
  Rose: "#cf8794",
} as const;

/** An SVG drawing for each kind of product, 100 units wide and high. "C" is a placeholder for the product's color. */
const SHAPES = {
  bottle: `<rect x="43" y="16" width="14" height="12" rx="3" fill="#0005"/><path d="M41 28h18q9 8 9 18v32q0 6-6 6H38q-6 0-6-6V46q0-10 9-18z" fill="C"/><rect x="32" y="50" width="36" height="20" fill="#fffc"/>`,
  jar: `<rect x="30" y="20" width="40" height="13" rx="4" fill="#0006"/><rect x="26" y="32" width="48" height="52" rx="9" fill="C"/><rect x="26" y="46" width="48" height="22" fill="#fffc"/>`,
  box: `<path d="M50 20l32 14v36L50 86 18 70V34z" fill="C"/><path d="M50 48v38l32-16V34z" fill="#0002"/><path d="M50 20l32 14-32 14-32-14z" fill="#fff5"/><path d="M34 27l32 14v9l-6-3v-3L28 30z" fill="#fffa"/>`,
  mug: `<path d="M66 42h8q10 0 10 11t-10 11h-8" fill="none" stroke="C" stroke-width="6"/><path d="M24 30h44v42q0 12-12 12H36q-12 0-12-12z" fill="C"/><ellipse cx="46" cy="30" rx="22" ry="5" fill="#0003"/>`,
  pan: `<rect x="62" y="45" width="32" height="9" rx="4.500" fill="#0007"/><circle cx="39" cy="50" r="30" fill="C"/><circle cx="39" cy="50" r="23" fill="#0002"/>`,
  blocks: `<rect x="18" y="52" width="30" height="30" rx="3" fill="C"/><rect x="52" y="52" width="30" height="30" rx="3" fill="C"/><rect x="52" y="52" width="30" height="30" rx="3" fill="#fff5"/><path d="M50 18l18 30H32z" fill="C"/><path d="M50 18l18 30H50z" fill="#0002"/>`,
  ball: `<circle cx="50" cy="51" r="31" fill="C"/><path d="M22 40q28 16 56 0M22 63q28-16 56 0" fill="none" stroke="#fff9" stroke-width="4"/>`,
  bag: `<path d="M28 22h44l5 58q0 5-5 5H28q-5 0-5-5z" fill="C"/><path d="M28 22h44l1 9H27z" fill="#0003"/><rect x="34" y="44" width="32" height="24" rx="12" fill="#fffc"/>`,
  bowl: `<path d="M14 42h72q0 40-36 40T14 42z" fill="C"/><ellipse cx="50" cy="42" rx="36" ry="8" fill="#0002"/>`,
  book: `<rect x="26" y="18" width="50" height="66" rx="4" fill="C"/><rect x="26" y="18" width="9" height="66" rx="3" fill="#0003"/><rect x="44" y="32" width="23" height="12" rx="2" fill="#fffb"/>`,
  pens: `<g fill="C"><rect x="28" y="24" width="9" height="58" rx="3"/><rect x="46" y="18" width="9" height="64" rx="3"/><rect x="64" y="28" width="9" height="54" rx="3"/></g><path d="M28 44h9M46 40h9M64 48h9" stroke="#fffb" stroke-width="5"/>`,
  bands: `<g fill="none" stroke="C" stroke-width="8"><ellipse cx="50" cy="32" rx="32" ry="11"/><ellipse cx="50" cy="52" rx="32" ry="11" opacity=".7"/><ellipse cx="50" cy="71" rx="32" ry="11" opacity=".45"/></g>`,
  roll: `<path d="M22 38v34h56V38z" fill="C"/><ellipse cx="78" cy="55" rx="8" ry="17" fill="#0003"/><ellipse cx="22" cy="55" rx="8" ry="17" fill="C"/><path d="M40 38v34M60 38v34" stroke="#fffa" stroke-width="4"/>`,
  tool: `<rect x="43" y="16" width="14" height="34" rx="6" fill="C"/><path d="M47 50h6v28l-3 7-3-7z" fill="#7a858c"/><path d="M47 22v20M53 22v20" stroke="#0003" stroke-width="2"/>`,
  lamp: `<path d="M36 18h28l12 30H24z" fill="C"/><path d="M50 48v30" stroke="#7a858c" stroke-width="5"/><rect x="32" y="78" width="36" height="6" rx="3" fill="#7a858c"/>`,
} as const;

/**
 * Derived from the drawings, so a shape added above is accepted at once and a misspelled one fails
 * type checking.
 */
export type Shape = keyof typeof SHAPES;

/**
 * Nothing is removed from it, but it can't outgrow the 15 shapes times 10 colors, or 150 strings,
 * however many products ask for a picture.
 */
const pictureCache = new Map<string, string>();

/** Returns a small drawing as a data URL. */
export function getPicture(shape: Shape, color: keyof typeof COLORS): string {
  // Neither part contains a space, so two different pairs can't share a key.
  const key = `${shape} ${color}`;
  if (!pictureCache.has(key)) pictureCache.set(key, createPicture(shape, color));
  return pictureCache.get(key)!;
}

function createPicture(shape: Shape, color: keyof typeof COLORS): string {
  // SVG paints in document order, so the background and shadow must come before the shape.
  // Matching "C" with its quotes leaves any other letter C in the markup alone.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100"><rect width="100" height="100" fill="#f6f7f7"/><ellipse cx="50" cy="87" rx="34" ry="4" fill="#0001"/>${SHAPES[shape].replaceAll('"C"', `"${COLORS[color]}"`)}</svg>`;
  // A bare # would end the URL's data and start a fragment. Everything is replaced in one pass, so
  // the % of a new escape isn't escaped again: fill="#8fa88b" becomes fill='%238fa88b'. Double
  // quotes turn into single ones, which SVG accepts equally and which stay shorter than an escape.
  return `data:image/svg+xml,${svg.replace(/[%#<>"]/g, (c) => (c === '"' ? "'" : encodeURIComponent(c)))}`;
}
