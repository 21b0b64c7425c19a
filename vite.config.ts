import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { colourSchemes } from "./web/src/ui/palette/vite-plugin.ts";

/** The gallery of the kit has no place in the application, only on the development server. */
const gallery: Plugin = {
  name: "gallery",
  configureServer({ middlewares }) {
    middlewares.use((request, _response, next) => {
      if (/^\/design-system(\?|$)/.test(request.url ?? "")) request.url = "/gallery.html";
      next();
    });
  },
};

/** The first picture waits for the entry module, which marks the document with the chosen appearance. */
const firstPicture: Plugin = {
  name: "first-picture",
  apply: "build",
  transformIndexHtml: {
    order: "post",
    handler: (html) => html.replace('<script type="module"', '$& blocking="render"'),
  },
};

export default defineConfig({
  root: "web",
  plugins: [react(), colourSchemes(), tailwindcss(), gallery, firstPicture],
  build: {
    outDir: "../dist/page",
    emptyOutDir: true,
    target: "chrome140",
    modulePreload: { polyfill: false },
    assetsInlineLimit: 0,
  },
  server: { host: "127.0.0.1", port: 5173, strictPort: true },
});
