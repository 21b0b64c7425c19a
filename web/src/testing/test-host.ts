import { vi } from "vitest";
import { API_CONFIG } from "#core/api/config.ts";
import { type ProxyDependencies, proxyApiRequest } from "#main/api-proxy.ts";
import { stageUpload } from "#main/uploads.ts";
import { handleRequest } from "#service/kernel/answer.ts";
import { STORAGE_PATH } from "#service/kernel/bucket.ts";
import { createFakeBridge } from "./fake-bridge.ts";
import type { TestService } from "./test-service.ts";
import type { Traffic } from "./traffic.ts";

/** Gives the page the object `zanquill`. Requests go through the host's real proxy to the service in this process. */
export function installHost({ control, person, getToken }: TestService, traffic: Traffic) {
  const { apiUrl } = API_CONFIG;
  const proxy: ProxyDependencies = {
    apiBaseUrl: apiUrl,
    auth: {
      generation: 1,
      accessToken: async () => getToken(),
      refresh: async () => false,
      handleUnauthorized: async () => {},
    },
    async apiFetch(url, { method, headers, body } = {}) {
      // Large uploads go to a storage URL outside of the API. The sample service accepts them too.
      const address = String(url).startsWith(apiUrl) ? url : apiUrl + STORAGE_PATH;
      const response = await traffic.track(
        handleRequest(control, new Request(address, { method, headers, body })),
      );
      // If a simulated fault drops the response, the page waits forever.
      return response ?? new Promise<never>(() => {});
    },
  };
  const bridge = createFakeBridge({ serviceUrl: apiUrl, token: getToken(), ...person });
  bridge.api.request = (request) => traffic.handleRequest(request, () => proxyApiRequest(request, proxy));
  bridge.uploads.stage = (filename, type, data, orgId) =>
    stageUpload({ filename, type, data }, { ...proxy, orgId });
  return bridge;
}

/** Collects the files that the page downloads, until the signal aborts. */
export function collectDownloads(signal: AbortSignal): File[] {
  const files: File[] = [];
  const createObjectUrl = vi.spyOn(URL, "createObjectURL");
  const findBlob = (url: string) => {
    const index = createObjectUrl.mock.results.findIndex(({ value }) => value === url);
    return createObjectUrl.mock.calls[index]?.[0];
  };
  const captureFile = (event: Event) => {
    const link = event.target;
    if (!(link instanceof HTMLAnchorElement) || !link.download) return;
    event.preventDefault();
    const blob = findBlob(link.href);
    if (blob instanceof Blob) files.push(new File([blob], link.download, { type: blob.type }));
  };
  document.addEventListener("click", captureFile, { capture: true, signal });
  signal.addEventListener("abort", () => createObjectUrl.mockRestore());
  return files;
}
