import type { ProtocolCommand, ShellApp } from "#shell/contract.ts";

type ProgramInfo = Pick<ShellApp, "isPackaged" | "defaultApp" | "execPath"> & {
  platform: string;
  /** The first command-line argument as an absolute path. */
  appPath: string | undefined;
  env: NodeJS.ProcessEnv;
};

/** Decides whether this program should open the application's links, and with which command. */
export function protocolAction({
  isPackaged,
  defaultApp,
  execPath,
  platform,
  appPath,
  env,
}: ProgramInfo): { action: "register"; command?: ProtocolCommand } | { action: "release" } {
  if (isPackaged) return { action: "register" };
  const canStartFromSource = defaultApp && appPath && (platform === "win32" || platform === "linux");
  if (env.ZQ_REGISTER_PROTOCOL === "1" && canStartFromSource) {
    return { action: "register", command: { executable: execPath, args: [appPath] } };
  }
  return { action: "release" };
}
