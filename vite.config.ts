import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { createElement, type FunctionComponent } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { defineConfig, minify, type Plugin, runnerImport } from "vite";
import { answerShapes } from "./scripts/lib/answer-shapes.ts";
import { preloadAppearance } from "./web/src/ui/layout/preload-appearance.ts";
import { CLASSIC_PALETTE, DEFAULT_PALETTE, PALETTE_ORDER } from "./web/src/ui/palette/scheme-ids.ts";
import { colorSchemesPlugin } from "./web/src/ui/palette/vite-plugin.ts";

/** Serves the gallery of the UI kit at /design-system. Only the development server has it. */
const gallery: Plugin = {
  name: "gallery",
  configureServer({ middlewares }) {
    middlewares.use((request, _response, next) => {
      if (/^\/design-system(\?|$)/.test(request.url ?? "")) request.url = "/gallery.html";
      next();
    });
  },
};

const MARKS = "first-marks.js";

/** Shows the splash screen in the user's theme before the page's modules have loaded. */
const firstPicture: Plugin = {
  name: "first-picture",
  apply: "build",
  async generateBundle() {
    const given = [PALETTE_ORDER, [DEFAULT_PALETTE, CLASSIC_PALETTE]].map((ids) => JSON.stringify(ids));
    // This has to be a file, because the content policy doesn't allow inline scripts.
    const { code } = await minify(MARKS, `(${preloadAppearance})(${given})`);
    this.emitFile({ type: "asset", fileName: MARKS, source: code });
  },
  transformIndexHtml: {
    order: "post",
    async handler(html) {
      const { module } = await runnerImport<{ Splash: FunctionComponent }>(
        `${import.meta.dirname}/web/src/ui/status/splash.tsx`,
      );
      const splash = renderToStaticMarkup(createElement(module.Splash));
      return html
        .replace('<script type="module"', `<script src="/${MARKS}"></script>\n    $&`)
        .replace('<div id="root">', (root) => root + splash);
    },
  },
};

/**
 * The modules that the application loads at startup. They are bundled into a few files, because each request
 * goes through the host. A file contains the matching modules and their imports, unless a file above or the
 * first script already contains them.
 */
const START_FILES = [
  { name: "screens", test: /\/boot\/desktop-screens\.tsx$/ },
  { name: "sign-in", test: /\/\(auth\)\/login\/page\.tsx$/ },
  { name: "frame", test: /\/boot\/signed-in-frame\.tsx$/ },
  { name: "charts", test: /\/node_modules\/recharts\// },
  { name: "home", test: /\/\(app\)\/page\.tsx$/ },
];

/** Fails the build if one of these modules has moved. Otherwise, nobody would notice the slower start. */
const startFiles: Plugin = {
  name: "start-files",
  apply: "build",
  buildEnd(failure) {
    const modules = [...this.getModuleIds()];
    // The gallery's build doesn't include the application.
    if (failure || !modules.some((id) => id.endsWith("/web/index.html"))) return;
    for (const { name, test } of START_FILES)
      if (!modules.some((id) => test.test(id)))
        this.error(`No module matches ${test} for the file "${name}".`);
  },
};

export default defineConfig({
  root: "web",
  plugins: [react(), answerShapes(), colorSchemesPlugin(), tailwindcss(), gallery, firstPicture, startFiles],
  build: {
    outDir: "../dist/page",
    emptyOutDir: true,
    target: "chrome140",
    modulePreload: { polyfill: false },
    assetsInlineLimit: 0,
    license: { fileName: "licenses.md" },
    rolldownOptions: {
      output: { codeSplitting: { groups: [{ name: "index", tags: ["$initial"] }, ...START_FILES] } },
    },
  },
  server: { host: "127.0.0.1", port: 5173 },
});
