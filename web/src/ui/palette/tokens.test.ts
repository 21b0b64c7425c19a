/*
 * Checks the derived tokens in two ways: fixed values for a few schemes, which reveal unintended
 * changes to the derivation, and minimum contrast for every scheme in both themes. The contrast
 * tests read colors through `tokenValue`, so they cover the classic values that a scheme inherits
 * as well as those it sets. A new id in `PALETTE_ORDER` is tested automatically.
 */
import { describe, expect, test } from "vitest";
import { contrastRatio, parseColour } from "./color.ts";
import { PALETTE_ORDER } from "./schemes.ts";
import { AURA_SURFACE_TOKENS, SLEEK_SURFACE_TOKENS } from "./targets.ts";
import { tokensFor, tokenValue } from "./tokens.ts";

// Only a sample of the tokens: `toMatchObject` ignores those that aren't listed. After a
// deliberate change to the derivation, these values have to be updated.
test.each([
  [
    "graphite",
    "dark",
    {
      "t-abyss": "#0d1013",
      "t-panel-fill": "#1c1f23",
      "t-lift": "#25282b",
      "t-moon": "#e9edf2",
      "t-mist": "#aeb1b4",
      "t-haze": "#96999c",
      "t-panel-line": "rgb(221 230 239 / 0.169)",
      "t-row-on": "rgb(255 255 255 / 0.1)",
      "t-row-hover": "rgb(255 255 255 / 0.05)",
      "t-lumen": "#a5c1dd",
      "t-lumen-ink": "#0d1013",
      "t-glint": "#aecbe7",
      "t-series-4": "#e5807a",
      "au-paper": "#0f1215",
      "au-card": "#1e2124",
      "au-line": "#3f4347",
      "au-line-2": "#4e5255",
      "au-on-iris": "#0f1215",
    },
  ],
  [
    "mono",
    "dark",
    {
      "t-abyss": "#000000",
      "t-basin": "#060606",
      "t-panel-fill": "#161616",
      "au-l2": "#0b0b0b",
      "au-band": "#1b1b1b",
    },
  ],
  ["mono", "light", { "t-abyss": "#f6f6f6", "t-panel-fill": "#ffffff", "t-series-4": "#c8443a" }],
  ["classic", "dark", { "t-panel-fill": "#1c1c1c", "t-lift": "#252525" }],
] as const)("derives the colors of %s in the %s theme", (scheme, theme, values) => {
  expect(tokensFor(scheme, theme)).toMatchObject(values);
});

test("changes the classic scheme only where its contrast is too low", () => {
  // The filter drops layer tokens such as `t-l2`, `au-rule` and `au-band`. It needs a digit after
  // the "l", so `t-lift` stays in. Both lists are sorted, because the order of the tokens doesn't
  // matter.
  expect(
    Object.keys(tokensFor("classic", "dark"))
      .filter((token) => !/-(l\d|rule|band)/.test(token))
      .sort(),
  ).toEqual(
    [
      ...["t-panel-line", "t-row-on", "t-panel-fill", "t-lift", "t-panel", "t-panel-2", "t-tide", "t-haze"],
      ...["t-series-2", "au-line", "au-card", "au-raised", "au-well-2"],
    ].sort(),
  );
  // Compares the whole object, so any additional token in the light theme fails the test.
  expect(tokensFor("classic", "light")).toEqual({
    "t-panel-line": expect.stringMatching(/^rgb\(0 0 0 /),
    "t-series-2": "#6b6b6b",
    "au-line": "#dad5cd",
  });
});

test("uses the classic value of a token that the scheme doesn't set", () => {
  expect(tokenValue("graphite", "dark", "t-coral")).toBe("#e5807a");
  // An unknown scheme sets no tokens, so its values are the classic ones.
  expect(tokenValue("unknown", "light", "t-abyss")).toBe("#f5f5f5");
});

describe.each(PALETTE_ORDER)("%s", (scheme) => {
  test.each(["dark", "light"] as const)("has readable text on all surfaces in the %s theme", (theme) => {
    const getValue = (token: string) => tokenValue(scheme, theme, token)!;
    // Text can be on any of the surfaces, so the one with the least contrast decides.
    const getLowestContrast = (text: string, surfaces: readonly string[]) =>
      Math.min(...surfaces.map((surface) => contrastRatio(getValue(text), getValue(surface))));
    // 4.5 is the WCAG AA minimum for text of normal size. The second argument of `expect` names
    // the failing token.
    for (const text of ["t-moon", "t-mist", "t-haze", "t-kelp", "t-coral", "t-amber"])
      expect(getLowestContrast(text, SLEEK_SURFACE_TOKENS), text).toBeGreaterThanOrEqual(4.5);
    for (const text of ["au-ink", "au-ink-2", "au-mint-text", "au-blush", "au-honey"])
      expect(getLowestContrast(text, AURA_SURFACE_TOKENS), text).toBeGreaterThanOrEqual(4.5);
    expect(contrastRatio(getValue("t-lumen-ink"), getValue("t-lumen"))).toBeGreaterThanOrEqual(4.5);
    expect(contrastRatio(getValue("au-on-iris"), getValue("au-iris"))).toBeGreaterThanOrEqual(4.5);
  });
});

// Short hex values, color names and `rgb()` with commas are rejected; the tokens above use
// six-digit hex or `rgb()` with spaces.
test.each(["#fff", "red", "rgb(1, 2, 3)"])("rejects %s", (value) => {
  expect(() => parseColour(value)).toThrow(`not a colour: ${value}`);
});
