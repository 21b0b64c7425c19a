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
import { installHost, watchDownloads } from "./test-host.ts";
import { createTestService, type Member, type TestService } from "./test-service.ts";
import { createTraffic, type Traffic } from "./traffic.ts";
import { setWindowWidth } from "./window-width.ts";

/** The time at which every test starts, for both the page and the service. The clock keeps running from there. */
export const NOW = "2026-03-11T15:00:00Z";

type Backstage = Pick<TestService, "control" | "ask"> & Pick<Traffic, "hold"> & { bridge: ZanquillBridge };

export interface Opening extends Member {
  layout?: LayoutName;
  /** The width of the window, in pixels. */
  width?: number;
  now?: string;
  /**
   * Runs before the first render, for example to add data, cause errors, hold back responses or change the host's
   * state.
   */
  before?(backstage: Backstage): unknown;
}

/**
 * Opens the application at a URL, with a signed-in user and a new sample service. Waits until the page has loaded its
 * data.
 */
export const openPage = (address: string, opening: Opening = {}) => open(address, opening, createAppRouter);

/** Opens a single component with the application's providers, but without the frame. */
export const openPart = (
  part: ReactNode,
  { address = "/", ...opening }: Opening & { address?: string } = {},
) =>
  open(address, opening, (cache) => {
    const element = (
      <AppProviders cache={cache}>
        <TooltipProvider>
          <AssistantProvider>
            <CommandPaletteProvider>{part}</CommandPaletteProvider>
          </AssistantProvider>
        </TooltipProvider>
      </AppProviders>
    );
    return createBrowserRouter([{ path: "*", element }]);
  });

export type OpenPage = Awaited<ReturnType<typeof open>>;

async function open(address: string, opening: Opening, createRouter: (cache: QueryClient) => DataRouter) {
  const { layout = "sleek", width = 1440, now = NOW, before } = opening;
  vi.useFakeTimers({
    now: new Date(now),
    toFake: ["Date", "setTimeout", "clearTimeout", "setInterval", "clearInterval"],
    shouldAdvanceTime: true,
    advanceTimeDelta: 4,
  });
  const ended = new AbortController();
  const service = createTestService(opening);
  const { control, ask } = service;
  const traffic = createTraffic();
  const bridge = installHost(service, traffic);
  const files = watchDownloads(ended.signal);
  const cache = withoutRetryDelay(createQueryClient());
  const atEnd = (work: () => void) => ended.signal.addEventListener("abort", work);
  const close = () => ended.abort();
  onTestFinished(close);
  atEnd(() => {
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
  await ask("PUT /me/interface", { layout, changed_at: new Date(now).toISOString() });
  applyLayoutRecord({ layout, changedAt: Date.parse(now), synced: true });
  setWindowWidth(width);
  await before?.({ control, ask, bridge, hold: traffic.hold });

  history.replaceState(null, "", address);
  const router = createRouter(cache);
  atEnd(() => router.dispose());
  const { container } = render(<RouterProvider router={router} />);

  /** Waits until the page has loaded its modules and data, except for responses that the test holds back. */
  async function settled() {
    let asked: number;
    do {
      asked = traffic.sent().length;
      await act(() => vi.dynamicImportSettled());
      await traffic.settled();
      // Wait again, because a response can open another page, whose module only starts loading now.
      await act(() => vi.dynamicImportSettled());
      await traffic.settled();
    } while (asked !== traffic.sent().length);
  }
  await settled();

  const user = userEvent.setup({ delay: null });
  return {
    control,
    ask,
    bridge,
    router,
    cache,
    files,
    settled,
    /** Closes the page, but keeps the stored data. This is only needed if the test opens another page later. */
    close,
    hold: traffic.hold,
    sent: traffic.sent,
    user,
    /** Searches only the page itself, without the frame, dialogs, menus and toasts. */
    get main() {
      return within(document.getElementById("main") ?? container);
    },
    /** The current path and query. */
    address: () => router.state.location.pathname + router.state.location.search,
    /** Opens a URL, or goes back with -1. */
    async go(to: string | number) {
      await act(() => (typeof to === "number" ? router.navigate(to) : router.navigate(to)));
      await settled();
    },
    /**
     * Clicks a button and waits for the responses. If several buttons have this name, clicks the first one, or the one
     * at the index `place`.
     */
    async press(name: string | RegExp, place = 0) {
      await user.click(screen.getAllByRole("button", { name }).at(place)!);
      await settled();
    },
    /**
     * Advances the time for the page and the service, so that timers run. To skip days, call `control.advance` first.
     */
    async pass(ms: number) {
      await act(() => vi.advanceTimersByTimeAsync(ms));
      await settled();
    },
    /** The text of each visible toast, oldest first. */
    toasts: () =>
      [...document.querySelectorAll("[data-sonner-toast][data-removed=false] [data-title]")]
        .map((title) => title.textContent)
        .reverse(),
  };
}

/** Makes queries retry immediately after an error. */
function withoutRetryDelay(cache: QueryClient): QueryClient {
  const defaults = cache.getDefaultOptions();
  cache.setDefaultOptions({ ...defaults, queries: { ...defaults.queries, retryDelay: 0 } });
  return cache;
}
