/**
 * Creates a folder that runs Zanquill on this kind of system, without its sources, npm or an installed
 * Node.js.
 */
import { join, relative } from "node:path";
import { buildPackage, CHANNELS } from "./lib/package-build.ts";
import { exitWithError } from "./lib/system.ts";

const [channel = ""] = process.argv.slice(2);
const values = CHANNELS[channel];
if (!values) exitWithError(`npm run package -- ${Object.keys(CHANNELS).join("|")}`);

const folder = join(import.meta.dirname, "../dist/package", channel);
const launcher = await buildPackage(folder, values);
console.log(`To start it, run ${relative("", launcher)}`);
