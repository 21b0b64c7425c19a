import { useEffect, useState } from "react";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import type { AppInfo } from "#shared/ipc.ts";

let appInfoRequest: Promise<AppInfo> | undefined;

/** Asks the host only once. If that fails, the next call asks again. */
function fetchAppInfo(): Promise<AppInfo> {
  appInfoRequest ??= desktopBridge()
    .app.info()
    .catch((error) => {
      appInfoRequest = undefined;
      throw error;
    });
  return appInfoRequest;
}

/** Returns the application's name, version and build, or null until the host has responded. */
export function useAppInfo(): AppInfo | null {
  const [info, setInfo] = useState<AppInfo | null>(null);
  useEffect(() => {
    fetchAppInfo().then(setInfo, () => {});
  }, []);
  return info;
}

/** Returns the message to show if the browser didn't open the download page. */
export function useDownloadPageError(): string {
  const address = useAppInfo()?.downloadPageUrl.replace(/^https?:\/\//, "");
  return `Zanquill couldn't open your browser.${address ? ` Go to ${address}.` : ""}`;
}
