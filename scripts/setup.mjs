// Runs scripts/<command>.ts, and first installs what it needs. This file is plain JavaScript, because the
// installed Node.js may be too old for TypeScript.
import { spawn, spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import module from "node:module";
import { dirname, join, relative } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const isWindows = process.platform === "win32";
const packageList = join(root, "node_modules", ".package-lock.json");
/**
 * An npm package with Node.js, in case the installed version is too old. The package doesn't support every
 * system.
 */
const node = join(root, "node_modules", "node", "bin", isWindows ? "node.exe" : "node");
const command = process.argv[2] ?? "start";
const script = join(root, "scripts", `${command}.ts`);

// Exit if the parent process has ended. A signal to npm only ends the shell between npm and this process.
const parent = process.ppid;
const watch = setInterval(() => {
  if (process.ppid === parent) return;
  clearInterval(watch);
  process.kill(process.pid, "SIGHUP");
}, 500).unref();

/**
 * Whether all required packages are installed in the right version. npm only writes its list of packages when
 * it has finished installing them.
 */
function hasPackages() {
  if (!existsSync(packageList)) return false;
  const read = (file) => JSON.parse(readFileSync(file, "utf8")).packages;
  const installedPackages = read(packageList);
  return Object.entries(read(join(root, "package-lock.json"))).every(
    ([path, { version, optional }]) =>
      path === "" || optional || installedPackages[path]?.version === version,
  );
}

/**
 * The bundler needs a binary for this system, but npm doesn't install it if it runs on a Node.js that is too
 * old.
 */
const hasBundler = () =>
  existsSync(packageList) && readFileSync(packageList, "utf8").includes('"node_modules/@rolldown/binding-');

function installPackages() {
  // If packages are already installed, use "install", which keeps those that are up to date or in use.
  const npmCommand = existsSync(packageList) ? "install --no-save" : "ci";
  console.log("Installing the npm packages …");
  // On Windows, "npm" always uses the Node.js it was installed with, whatever the PATH says.
  const cli = process.env.npm_execpath ?? "";
  const npm = existsSync(node) && cli.endsWith("npm-cli.js") ? `"${relative(root, node)}" "${cli}"` : "npm";
  // On Windows, npm only runs in a shell. Pass the whole command as one string, because Node.js warns about
  // separate arguments for a shell.
  const { status } = spawnSync(
    `${npm} ${npmCommand} --include=dev --include=optional --no-audit --no-fund --loglevel=error`,
    { cwd: root, shell: true, stdio: ["ignore", "inherit", "inherit"] },
  );
  if (status !== 0) {
    console.error(`npm ${npmCommand} failed. See above for details.`);
    process.exit(1);
  }
}

if (!existsSync(script)) {
  console.error(`There is no command "${command}".`);
  process.exit(1);
}
// Ignore NODE_ENV, which may be set for other projects. With "production", npm would leave out packages for building
// and testing.
delete process.env.NODE_ENV;
// Connect to the service on this computer directly, not through a proxy.
const noProxy = process.env.no_proxy || process.env.NO_PROXY;
process.env.no_proxy = process.env.NO_PROXY = `${noProxy ? `${noProxy},` : ""}127.0.0.1,localhost`;

const isSupportedNode = Number.parseInt(process.versions.node, 10) >= 24;
const hasSupportedNode = () => isSupportedNode || existsSync(node);
if (!hasPackages() || !hasSupportedNode()) installPackages();
if (hasSupportedNode() && !hasBundler()) installPackages();

// Cache compiled code, which halves the startup time.
process.env.NODE_COMPILE_CACHE ??= join(root, ".cache", "node");

if (isSupportedNode) {
  module.enableCompileCache();
  // Remove the command, so that the script gets the same arguments as if it had been started directly.
  process.argv.splice(1, 2, script);
  await import(pathToFileURL(script).href);
} else if (!existsSync(node)) {
  const ignoresScripts = process.env.npm_config_ignore_scripts === "true";
  const reason = ignoresScripts ? " npm couldn't install it, because its setting ignore-scripts is on." : "";
  console.error(
    `Zanquill needs Node.js 24 or later, but this is ${process.version}.${reason} Install it from https://nodejs.org and try again.`,
  );
  process.exit(1);
} else {
  const child = spawn(node, [script, ...process.argv.slice(3)], { stdio: "inherit" });
  // Ctrl+C reaches both processes, and so does closing the console on Windows. This process waits until the
  // other one exits.
  process.on("SIGINT", () => {});
  for (const signal of ["SIGTERM", "SIGHUP"]) process.on(signal, () => isWindows || child.kill(signal));
  child.on("exit", (code, signal) => process.exit(code ?? (signal ? 1 : 0)));
}
