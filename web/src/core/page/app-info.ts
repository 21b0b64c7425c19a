import { useEffect, useState } from "react";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import type { AppInfo } from "#shared/ipc.ts";

let asked: Promise<AppInfo> | undefined;

/** Asks the host once. A failed question is forgotten, so that the next one asks again. */
function askAppInfo(): Promise<AppInfo> {
  asked ??= desktopBridge()
    .app.info()
    .catch((failure) => {
      asked = undefined;
      throw failure;
    });
  return asked;
}

/** Name, version and build of the application; null until the host has answered. */
export function useAppInfo(): AppInfo | null {
  const [info, setInfo] = useState<AppInfo | null>(null);
  useEffect(() => {
    askAppInfo().then(setInfo, () => {});
  }, []);
  return info;
}

/** What is said when the browser didn't open on this build's download page. */
export function useDownloadPageFailure(): string {
  const address = useAppInfo()?.downloadPageUrl.replace(/^https?:\/\//, "");
  return `Zanquill couldn't open your browser.${address ? ` Go to ${address}.` : ""}`;
}
