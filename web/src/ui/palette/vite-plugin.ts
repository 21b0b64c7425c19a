import type { Plugin } from "vite";
import { createBaseStylesheet, createSchemesStylesheet } from "./stylesheet.ts";

/** Adds the default scheme to the page's stylesheet, and puts the others in `schemes.css`. */
export const colorSchemesPlugin = (): Plugin => ({
  name: "color-schemes",
  enforce: "pre",
  transform(code, id) {
    if (id.endsWith("/ui/styles/app.css")) return `${code}\n${createBaseStylesheet()}`;
  },
  generateBundle() {
    this.emitFile({ type: "asset", fileName: "schemes.css", source: createSchemesStylesheet() });
  },
  configureServer({ middlewares }) {
    middlewares.use("/schemes.css", (_request, response) => {
      response.setHeader("content-type", "text/css").end(createSchemesStylesheet());
    });
  },
});
