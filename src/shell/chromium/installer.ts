import { spawn } from "node:child_process";

const APPLICATIONS = /^(.*\.app)\/Contents\//;

// The paths are arguments, never part of the script.
const MAC_SCRIPT = `ditto -x -k "$1" "$2.new" && rm -rf "$2.old" && mv "$2" "$2.old" &&
  { mv "$2.new"/*.app "$2" && rm -rf "$2.old" || mv "$2.old" "$2"; }
  rm -rf "$2.new"; [ "$3" = yes ] && open "$2"`;

const WINDOWS_INSTALL = 'start "" /wait "%ZQ_INSTALLER%" /S';
const WINDOWS_RESTART = 'start "" "%ZQ_PROGRAM%"';

/** Installs a package whose digest has been checked, without questions, after this program has ended. */
export function runInstaller(file: string, program: string, restart: boolean) {
  const detached = { detached: true, stdio: "ignore" } as const;
  if (process.platform === "win32") {
    const script = restart ? `${WINDOWS_INSTALL} & ${WINDOWS_RESTART}` : WINDOWS_INSTALL;
    // PowerShell does nothing without a console, and a detached process has none.
    spawn("cmd", ["/d", "/s", "/c", `"${script}"`], {
      ...detached,
      windowsVerbatimArguments: true,
      env: { ...process.env, ZQ_INSTALLER: file, ZQ_PROGRAM: program },
    }).unref();
    return;
  }
  const bundle = APPLICATIONS.exec(program)?.[1];
  if (bundle)
    spawn("/bin/sh", ["-c", MAC_SCRIPT, "sh", file, bundle, restart ? "yes" : "no"], detached).unref();
}
