import type { QueryClient } from "@tanstack/react-query";
import { act, cleanup, render, screen, within } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import type { ReactNode } from "react";
import { createBrowserRouter, type DataRouter, RouterProvider } from "react-router";
import { toast } from "sonner";
import { onTestFinished, vi } from "vitest";
import { AppProviders } from "#boot/app-providers.tsx";
import { createAppRouter } from "#boot/router.tsx";
import { setApiFetch } from "#core/api/client.ts";
import { bridgeFetch } from "#core/api/transport.ts";
import { createQueryClient } from "#core/session/query-client.ts";
import { acceptHostState, chooseWorkspace, followHostSession } from "#core/session/session-store.ts";
import { AssistantProvider } from "#frame/assistant/assistant-state.tsx";
import { CommandPaletteProvider } from "#frame/command-palette/command-palette.tsx";
import type { ZanquillBridge } from "#shared/ipc.ts";
import type { LayoutName } from "#ui/layout/layouts.ts";
import { applyLayoutRecord } from "#ui/layout/store.ts";
import { TooltipProvider } from "#ui/overlay/tooltip.tsx";
import { collectDownloads, installHost } from "./test-host.ts";
import { createTestService, type Member, type TestService } from "./test-service.ts";
import { createTraffic, type Traffic } from "./traffic.ts";
import { setWindowWidth } from "./window-width.ts";

/** The time at which every test starts, for both the page and the service. The clock keeps running from there. */
export const NOW = "2026-03-11T15:00:00Z";

type PageSetup = Pick<TestService, "control" | "callService"> &
  Pick<Traffic, "holdResponse"> & { bridge: ZanquillBridge };

export interface PageOptions extends Member {
  layout?: LayoutName;
  /** The width of the window, in pixels. */
  width?: number;
  now?: string;
  /**
   * Runs before the first render, for example to add data, cause errors, hold back responses or change the host's
   * state.
   */
  beforeRender?(setup: PageSetup): unknown;
}

/**
 * Opens the application at a URL, with a signed-in user and a new sample service. Waits until the page has loaded its
 * data.
 */
export const openPage = (address: string, options: PageOptions = {}) =>
  openWithRouter(address, options, createAppRouter);

/** Opens a single component with the application's providers, but without the frame. */
export const openComponent = (
  component: ReactNode,
  { address = "/", ...options }: PageOptions & { address?: string } = {},
) =>
  openWithRouter(address, options, (cache) => {
    const element = (
      <AppProviders cache={cache}>
        <TooltipProvider>
          <AssistantProvider>
            <CommandPaletteProvider>{component}</CommandPaletteProvider>
          </AssistantProvider>
        </TooltipProvider>
      </AppProviders>
    );
    return createBrowserRouter([{ path: "*", element }]);
  });

export type OpenPage = Awaited<ReturnType<typeof openWithRouter>>;

async function openWithRouter(
  address: string,
  options: PageOptions,
  createRouter: (cache: QueryClient) => DataRouter,
) {
  const { layout = "sleek", width = 1440, now = NOW, beforeRender } = options;
  vi.useFakeTimers({
    now: new Date(now),
    toFake: ["Date", "setTimeout", "clearTimeout", "setInterval", "clearInterval"],
    shouldAdvanceTime: true,
    advanceTimeDelta: 4,
  });
  const endController = new AbortController();
  const service = createTestService(options);
  const { control, callService } = service;
  const traffic = createTraffic();
  const bridge = installHost(service, traffic);
  const files = collectDownloads(endController.signal);
  const cache = removeRetryDelay(createQueryClient());
  const onClose = (callback: () => void) => endController.signal.addEventListener("abort", callback);
  const close = () => endController.abort();
  onTestFinished(close);
  onClose(() => {
    cleanup();
    traffic.close();
    cache.clear();
    toast.dismiss();
    // After a dialog closes, a timer makes the page usable again. Run it now, because it would be lost with the fake
    // clock.
    if (vi.isFakeTimers()) vi.advanceTimersByTime(1);
    vi.useRealTimers();
  });

  setApiFetch(bridgeFetch, async (ms) => control.advance(ms));
  followHostSession();
  acceptHostState(await bridge.auth.state());
  chooseWorkspace(service.workspaceId);
  await callService("PUT /me/interface", { layout, changed_at: new Date(now).toISOString() });
  applyLayoutRecord({ layout, changedAt: Date.parse(now), synced: true });
  setWindowWidth(width);
  await beforeRender?.({ control, callService, bridge, holdResponse: traffic.holdResponse });

  history.replaceState(null, "", address);
  const router = createRouter(cache);
  onClose(() => router.dispose());
  const { container } = render(<RouterProvider router={router} />);

  /** Waits until the page has loaded its modules and data, except for responses that the test holds back. */
  async function waitUntilSettled() {
    let requestCount: number;
    do {
      requestCount = traffic.getRequests().length;
      await act(() => vi.dynamicImportSettled());
      await traffic.waitUntilSettled();
      // Wait again, because a response can open another page, whose module only starts loading now.
      await act(() => vi.dynamicImportSettled());
      await traffic.waitUntilSettled();
    } while (requestCount !== traffic.getRequests().length);
  }
  await waitUntilSettled();

  const user = userEvent.setup({ delay: null });
  return {
    control,
    callService,
    bridge,
    router,
    cache,
    files,
    waitUntilSettled,
    /** Closes the page, but keeps the stored data. This is only needed if the test opens another page later. */
    close,
    holdResponse: traffic.holdResponse,
    getRequests: traffic.getRequests,
    user,
    /** Searches only the page itself, without the frame, dialogs, menus and toasts. */
    get main() {
      return within(document.getElementById("main") ?? container);
    },
    /** The current path and query. */
    getAddress: () => router.state.location.pathname + router.state.location.search,
    /** Opens a URL, or goes back with -1. */
    async go(to: string | number) {
      // TypeScript requires a separate call for each type.
      await act(() => (typeof to === "number" ? router.navigate(to) : router.navigate(to)));
      await waitUntilSettled();
    },
    /**
     * Clicks a button and waits for the responses. If several buttons have this name, clicks the first one, or the one
     * at the index `position`.
     */
    async press(name: string | RegExp, position = 0) {
      await user.click(screen.getAllByRole("button", { name }).at(position)!);
      await waitUntilSettled();
    },
    /**
     * Advances the time for the page and the service, so that timers run. To skip days, call `control.advance` first.
     */
    async advanceTime(ms: number) {
      await act(() => vi.advanceTimersByTimeAsync(ms));
      await waitUntilSettled();
    },
    /** The text of each visible toast, oldest first. */
    getToasts: () =>
      [...document.querySelectorAll("[data-sonner-toast][data-removed=false] [data-title]")]
        .map((title) => title.textContent)
        .reverse(),
  };
}

/** Makes queries retry immediately after an error. */
function removeRetryDelay(cache: QueryClient): QueryClient {
  const defaults = cache.getDefaultOptions();
  cache.setDefaultOptions({ ...defaults, queries: { ...defaults.queries, retryDelay: 0 } });
  return cache;
}
