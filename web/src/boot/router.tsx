/*
 * Builds the browser router from the lists of routes that the page folders give. Sign-in pages
 * stand directly inside the providers, while signed-in pages stand inside a frame that appears
 * once the guard agrees. Any other address ends at the catch-all route.
 */
import { createBrowserRouter, Outlet, type RouteObject } from "react-router";
import { useSignedInGuard } from "#core/session/desktop-auth-context.tsx";
import { createQueryClient } from "#core/session/query-client.ts";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { Splash } from "#ui/status/splash.tsx";
import { AppProviders } from "./app-providers.tsx";
import { createLazyModule, LazyPage } from "./lazy-page.tsx";
import { APP_ROUTES, AUTH_ROUTES, preloadPage } from "./page-modules.ts";
import { RouteErrorPage } from "./route-error-page.tsx";

const unknownAddress = createLazyModule(() => import("./unknown-address.tsx"));

/** The frame for signed-in users. It loads together with the first page. */
const signedInFrame = createLazyModule(() => {
  // Without this call, the page's code would be asked for only once the frame had arrived and
  // rendered its outlet.
  preloadPage(window.location.pathname);
  return import("./signed-in-frame.tsx");
});

const SignedInRoutes = () =>
  useSignedInGuard() ? <LazyPage module={signedInFrame} fallback={<Splash />} /> : <Splash />;

/** Pages that need a longer placeholder than usual. */
const PLACEHOLDER_ROWS: Record<string, number> = {
  "/keepa": 8,
  "/leads": 8,
  "/listings": 8,
  "/listings/bulk": 6,
  "/subcategories": 6,
};

/**
 * A path without an entry passes undefined as its row count. With hasPlaceholder off, the fallback
 * is false, which React renders as nothing.
 */
const createRoutes = (pages: typeof APP_ROUTES, { hasPlaceholder = true } = {}): RouteObject[] =>
  pages.map(({ path, module }) => ({
    path,
    element: (
      <LazyPage
        key={path}
        module={module}
        fallback={hasPlaceholder && <RowsSkeleton rows={PLACEHOLDER_ROWS[path]} />}
      />
    ),
  }));

/**
 * The default is evaluated at each call, so two routers share cached data only if the caller
 * passes the same cache.
 */
export const createAppRouter = (cache = createQueryClient()) =>
  createBrowserRouter([
    {
      element: (
        <AppProviders cache={cache}>
          <Outlet />
        </AppProviders>
      ),
      errorElement: <RouteErrorPage />,
      children: [
        { children: createRoutes(AUTH_ROUTES, { hasPlaceholder: false }) },
        { element: <SignedInRoutes />, errorElement: <RouteErrorPage />, children: createRoutes(APP_ROUTES) },
        { path: "*", element: <LazyPage module={unknownAddress} fallback={null} /> },
      ],
    },
  ]);
