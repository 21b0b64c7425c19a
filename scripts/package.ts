/**
 * Creates a folder that runs Zanquill on this kind of system, without its sources, npm or an installed
 * Node.js.
 */
import { join, relative } from "node:path";
import { CHANNELS, packageTo } from "./lib/package-build.ts";
import { giveUp } from "./lib/system.ts";

const [channel = ""] = process.argv.slice(2);
const values = CHANNELS[channel];
if (!values) giveUp(`npm run package -- ${Object.keys(CHANNELS).join("|")}`);

const folder = join(import.meta.dirname, "../dist/package", channel);
const launcher = await packageTo(folder, values);
console.log(`To start it, run ${relative("", launcher)}`);
