// Brings a machine with nothing but Node.js and npm to where scripts/<command>.ts runs, and runs it.
// Plain JavaScript, because the machine's own Node.js may not read TypeScript.
import { spawn, spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import module from "node:module";
import { dirname, join, relative } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const windows = process.platform === "win32";
const installed = join(root, "node_modules", ".package-lock.json");
/** A package for systems whose own Node.js is older. Some systems have no such package. */
const node = join(root, "node_modules", "node", "bin", windows ? "node.exe" : "node");
const command = process.argv[2] ?? "start";
const script = join(root, "scripts", `${command}.ts`);

// A signal sent to npm ends only the shell between npm and this process.
const parent = process.ppid;
const watch = setInterval(() => {
  if (process.ppid === parent) return;
  clearInterval(watch);
  process.kill(process.pid, "SIGHUP");
}, 500).unref();

/** Whether every package that has to be there is, in its version. npm writes its own list when it is done. */
function packagesInPlace() {
  if (!existsSync(installed)) return false;
  const read = (file) => JSON.parse(readFileSync(file, "utf8")).packages;
  const present = read(installed);
  return Object.entries(read(join(root, "package-lock.json"))).every(
    ([path, { version, optional }]) => path === "" || optional || present[path]?.version === version,
  );
}

/** It has a binary for each system, and npm leaves that out where the Node.js that runs npm is too old for it. */
const hasBundler = () =>
  existsSync(installed) && readFileSync(installed, "utf8").includes('"node_modules/@rolldown/binding-');

function installPackages() {
  // Into existing packages with "install": it leaves alone what fits, and what runs from there.
  const how = existsSync(installed) ? "install --no-save" : "ci";
  console.log("Installing the npm packages …");
  // On Windows "npm" takes the Node.js that it came with, whatever PATH says.
  const cli = process.env.npm_execpath ?? "";
  const npm = existsSync(node) && cli.endsWith("npm-cli.js") ? `"${relative(root, node)}" "${cli}"` : "npm";
  // Windows runs npm only through a shell, and there Node.js warns of arguments in a list.
  const { status } = spawnSync(
    `${npm} ${how} --include=dev --include=optional --no-audit --no-fund --loglevel=error`,
    { cwd: root, shell: true, stdio: ["ignore", "inherit", "inherit"] },
  );
  if (status !== 0) {
    console.error(`npm ${how} failed; see above.`);
    process.exit(1);
  }
}

if (!existsSync(script)) {
  console.error(`There is no command "${command}".`);
  process.exit(1);
}
// It is set for other work, and would leave out what builds and tests.
delete process.env.NODE_ENV;
// No proxy knows the way to the service on this machine.
const direct = process.env.no_proxy || process.env.NO_PROXY;
process.env.no_proxy = process.env.NO_PROXY = `${direct ? `${direct},` : ""}127.0.0.1,localhost`;

const isNew = Number.parseInt(process.versions.node, 10) >= 24;
const hasNode = () => isNew || existsSync(node);
if (!packagesInPlace() || !hasNode()) installPackages();
if (hasNode() && !hasBundler()) installPackages();

// What Node.js has compiled once is kept, which halves the time until anything runs.
process.env.NODE_COMPILE_CACHE ??= join(root, ".cache", "node");

if (isNew) {
  module.enableCompileCache();
  process.argv.splice(1, 2, script);
  await import(pathToFileURL(script).href);
} else if (!existsSync(node)) {
  const refused = process.env.npm_config_ignore_scripts === "true";
  const why = refused ? " It isn't fetched, as npm's setting ignore-scripts is on." : "";
  console.error(
    `Zanquill needs Node.js 24, and this is ${process.version}.${why} Install it from https://nodejs.org and start again.`,
  );
  process.exit(1);
} else {
  const child = spawn(node, [script, ...process.argv.slice(3)], { stdio: "inherit" });
  // Ctrl+C reaches both, as the end of the console does on Windows; this process only waits for the other to finish.
  process.on("SIGINT", () => {});
  for (const signal of ["SIGTERM", "SIGHUP"]) process.on(signal, () => windows || child.kill(signal));
  child.on("exit", (code, signal) => process.exit(code ?? (signal ? 1 : 0)));
}
