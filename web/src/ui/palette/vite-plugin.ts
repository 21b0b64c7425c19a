import type { Plugin } from "vite";
import { schemesStylesheet } from "./stylesheet.ts";

/** Adds the colour schemes to the page's stylesheet. */
export const colourSchemes = (): Plugin => ({
  name: "colour-schemes",
  enforce: "pre",
  transform(code, id) {
    if (id.endsWith("/ui/styles/app.css")) return `${code}\n${schemesStylesheet()}`;
  },
});
