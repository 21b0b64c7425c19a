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

/** The moment at which every test starts, for the page and the service alike. Time runs on from there. */
export const NOW = "2026-03-11T15:00:00Z";

type Backstage = Pick<TestService, "control" | "ask"> & Pick<Traffic, "hold"> & { bridge: ZanquillBridge };

export interface Opening extends Member {
  layout?: LayoutName;
  /** Of the window, in pixels. */
  width?: number;
  now?: string;
  /** Runs before anything is drawn: for data the test needs, faults, answers to hold back, the host's state. */
  before?(backstage: Backstage): unknown;
}

/**
 * Opens the application at an address, signed in, against a fresh sample service. Done when the page has drawn
 * the answers to all that it asks by itself.
 */
export const openPage = (address: string, opening: Opening = {}) => open(address, opening, createAppRouter);

/** Opens one component as `openPage` does a page: in the application's providers, but without the frame. */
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
  const cache = impatient(createQueryClient());
  const atEnd = (work: () => void) => ended.signal.addEventListener("abort", work);
  const close = () => ended.abort();
  onTestFinished(close);
  atEnd(() => {
    cleanup();
    traffic.close();
    cache.clear();
    toast.dismiss();
    // Closed dialogs let go of the page in a timer, which would go with this clock.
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

  /** Waits until the page has its modules and its answers, but for those held back or left silent. */
  async function settled() {
    let asked: number;
    do {
      asked = traffic.sent().length;
      await act(() => vi.dynamicImportSettled());
      await traffic.settled();
      // An answer may lead to another page, whose module begins to load only now.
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
    /** Only for a test that opens another page afterwards. What the window has stored stays. */
    close,
    hold: traffic.hold,
    sent: traffic.sent,
    user,
    /** Queries for the page alone, without the frame, dialogs, menus and messages. */
    get main() {
      return within(document.getElementById("main") ?? container);
    },
    /** Path and query of where the application stands. */
    address: () => router.state.location.pathname + router.state.location.search,
    /** Goes to an address, or back with -1. */
    async go(to: string | number) {
      await act(() => (typeof to === "number" ? router.navigate(to) : router.navigate(to)));
      await settled();
    },
    /** Presses a button, the first of its name unless `place` says else, and waits for the answers. */
    async press(name: string | RegExp, place = 0) {
      await user.click(screen.getAllByRole("button", { name }).at(place)!);
      await settled();
    },
    /** Lets time pass for page and service: typing pauses end, polls run. For days, `control.advance` first. */
    async pass(ms: number) {
      await act(() => vi.advanceTimersByTimeAsync(ms));
      await settled();
    },
    /** The texts of the messages in sight, oldest first. */
    toasts: () =>
      [...document.querySelectorAll("[data-sonner-toast][data-removed=false] [data-title]")]
        .map((title) => title.textContent)
        .reverse(),
  };
}

/** A read that is tried again doesn't wait first. */
function impatient(cache: QueryClient): QueryClient {
  const defaults = cache.getDefaultOptions();
  cache.setDefaultOptions({ ...defaults, queries: { ...defaults.queries, retryDelay: 0 } });
  return cache;
}
