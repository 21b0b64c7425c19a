import type { Plugin } from "vite";
import { baseStylesheet, schemesStylesheet } from "./stylesheet.ts";

/** Adds the default scheme to the page's stylesheet, and puts the others in `schemes.css`. */
export const colorSchemes = (): Plugin => ({
  name: "color-schemes",
  enforce: "pre",
  transform(code, id) {
    if (id.endsWith("/ui/styles/app.css")) return `${code}\n${baseStylesheet()}`;
  },
  generateBundle() {
    this.emitFile({ type: "asset", fileName: "schemes.css", source: schemesStylesheet() });
  },
  configureServer({ middlewares }) {
    middlewares.use("/schemes.css", (_request, response) => {
      response.setHeader("content-type", "text/css").end(schemesStylesheet());
    });
  },
});
