import { spawn } from "node:child_process";

const BUNDLE_PATH = /^(.*\.app)\/Contents\//;

// The arguments are the package, the installed application, and whether to restart it. The paths aren't part of the
// script, so the shell can't interpret them as code.
const MAC_SCRIPT = `ditto -x -k "$1" "$2.new" && rm -rf "$2.old" && mv "$2" "$2.old" &&
  { mv "$2.new"/*.app "$2" && rm -rf "$2.old" || mv "$2.old" "$2"; }
  rm -rf "$2.new"; [ "$3" = yes ] && open "$2"`;

const WINDOWS_INSTALL = 'start "" /wait "%ZQ_INSTALLER%" /S';
const WINDOWS_RESTART = 'start "" "%ZQ_PROGRAM%"';

/** Installs a verified package in the background. Call this right before the process exits. */
export function runInstaller(file: string, program: string, { shouldRestart }: { shouldRestart: boolean }) {
  const spawnOptions = { detached: true, stdio: "ignore" } as const;
  if (process.platform === "win32") {
    const script = shouldRestart ? `${WINDOWS_INSTALL} & ${WINDOWS_RESTART}` : WINDOWS_INSTALL;
    // Don't use PowerShell. It needs a console, which detached processes don't have.
    spawn("cmd", ["/d", "/s", "/c", `"${script}"`], {
      ...spawnOptions,
      windowsVerbatimArguments: true,
      env: { ...process.env, ZQ_INSTALLER: file, ZQ_PROGRAM: program },
    }).unref();
    return;
  }
  const bundle = BUNDLE_PATH.exec(program)?.[1];
  if (bundle)
    spawn(
      "/bin/sh",
      ["-c", MAC_SCRIPT, "sh", file, bundle, shouldRestart ? "yes" : "no"],
      spawnOptions,
    ).unref();
}
