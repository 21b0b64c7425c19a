import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { createElement, type FunctionComponent } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { defineConfig, minify, type Plugin, runnerImport } from "vite";
import { answerShapes } from "./scripts/lib/answer-shapes.ts";
import { markFirstPicture } from "./web/src/ui/layout/first-marks.ts";
import { CLASSIC_PALETTE, DEFAULT_PALETTE, PALETTE_ORDER } from "./web/src/ui/palette/scheme-ids.ts";
import { colorSchemes } from "./web/src/ui/palette/vite-plugin.ts";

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

const MARKS = "first-marks.js";

/** The document has a picture before any module has run: the splash, in the chosen appearance. */
const firstPicture: Plugin = {
  name: "first-picture",
  apply: "build",
  async generateBundle() {
    const given = [PALETTE_ORDER, [DEFAULT_PALETTE, CLASSIC_PALETTE]].map((ids) => JSON.stringify(ids));
    // A file, because the content policy allows no script inside the document.
    const { code } = await minify(MARKS, `(${markFirstPicture})(${given})`);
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
 * What a start loads, in few files, since each costs its way through the host. A file holds the modules that fit and all
 * that they import, but for what is in the first script or a file above.
 */
const START_FILES = [
  { name: "screens", test: /\/boot\/desktop-screens\.tsx$/ },
  { name: "sign-in", test: /\/\(auth\)\/login\/page\.tsx$/ },
  { name: "frame", test: /\/boot\/signed-in-frame\.tsx$/ },
  { name: "charts", test: /\/node_modules\/recharts\// },
  { name: "home", test: /\/\(app\)\/page\.tsx$/ },
];

/** Without it, a module that has moved would make starts slower in silence. */
const startFiles: Plugin = {
  name: "start-files",
  apply: "build",
  buildEnd(failure) {
    const modules = [...this.getModuleIds()];
    // The gallery is built without the application.
    if (failure || !modules.some((id) => id.endsWith("/web/index.html"))) return;
    for (const { name, test } of START_FILES)
      if (!modules.some((id) => test.test(id))) this.error(`No module fits ${test} of the file "${name}".`);
  },
};

export default defineConfig({
  root: "web",
  plugins: [react(), answerShapes(), colorSchemes(), tailwindcss(), gallery, firstPicture, startFiles],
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
