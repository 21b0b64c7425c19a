import { chmodSync, copyFileSync, cpSync, existsSync, globSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { type BuildValues, DEVELOPMENT_BUILD, STAGING_BUILD } from "#main/build-config.ts";
import { buildPage, copyPage } from "./page-build.ts";
import { exitWithError } from "./system.ts";

const root = join(import.meta.dirname, "../..");
const modulesFolder = join(root, "node_modules");
const isWindows = process.platform === "win32";

/** Production has no settings yet. */
export const CHANNELS: Partial<Record<string, BuildValues>> = {
  development: DEVELOPMENT_BUILD,
  staging: STAGING_BUILD,
};

const NODE = isWindows ? "node.exe" : "node";
const LAUNCHER = isWindows
  ? { name: "Zanquill.cmd", text: `@"%~dp0${NODE}" "%~dp0host.mjs" %*\r\n` }
  : {
      name: "zanquill",
      text: `#!/bin/sh\nhere=$(dirname "$(readlink -f "$0")")\nexec "$here/${NODE}" "$here/host.mjs" "$@"\n`,
    };

/** Bundles the host and the channel's settings into a single file. */
async function bundleHost(folder: string, values: BuildValues) {
  const { build } = await import("vite");
  await build({
    configFile: false,
    root,
    logLevel: "error",
    publicDir: false,
    define: { ZQ_BUILD: JSON.stringify(values) },
    ssr: { noExternal: true, external: ["@napi-rs/keyring"] },
    build: {
      ssr: join(root, "scripts/packaged-host.ts"),
      outDir: folder,
      emptyOutDir: true,
      target: "node24",
      license: { fileName: "licenses/host.md" },
      rolldownOptions: { output: { entryFileNames: "host.mjs", codeSplitting: false } },
    },
  });
}

/** Creates a package for this kind of system in a folder. Returns the path of the file that starts it. */
export async function buildPackage(folder: string, values: BuildValues): Promise<string> {
  // Don't copy the Node.js that runs this script, because it may depend on the system's libraries.
  const node = join(modulesFolder, "node/bin", NODE);
  if (!existsSync(node))
    exitWithError('The npm package "node" is missing. Run "npm install" with install scripts allowed.');

  await buildPage();
  await bundleHost(folder, values);
  copyPage(values.apiBaseUrl, join(folder, "page"));
  copyFileSync(node, join(folder, NODE));
  // Copy all keyring packages, because the binary is in a separate one for each system.
  for (const keyring of globSync("@napi-rs/keyring*", { cwd: modulesFolder }))
    cpSync(join(modulesFolder, keyring), join(folder, "node_modules", keyring), { recursive: true });

  const licenses = ["@fontsource-variable/*/LICENSE", "node/node_modules/node-*/LICENSE"];
  for (const file of globSync(licenses, { cwd: modulesFolder }))
    copyFileSync(join(modulesFolder, file), join(folder, "licenses", `${basename(dirname(file))}.txt`));

  const launcher = join(folder, LAUNCHER.name);
  writeFileSync(launcher, LAUNCHER.text);
  chmodSync(launcher, 0o755);
  return launcher;
}
