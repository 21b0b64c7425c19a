/*
 * Builds the route tree: one root layout with the providers, and below it the sign-in pages, the
 * signed-in pages in their shell, the old addresses and the page for unknown ones.
 */
import { Fragment, Suspense } from "react";
import { createBrowserRouter, Outlet, type RouteObject } from "react-router";
import { SignedInShell } from "#frame/signed-in-shell.tsx";
import { useAuth } from "../session/desktop-auth-context.tsx";
import { AppProviders } from "./app-providers.tsx";
import { LazyPage, PageLoading } from "./lazy-page.tsx";
import { LEGACY_REDIRECTS, LegacyRedirect } from "./legacy-redirects.tsx";
import { NotFoundPage } from "./not-found-page.tsx";
import { APP_ROUTES, AUTH_ROUTES } from "./page-modules.ts";
import { RouteErrorPage } from "./route-error-page.tsx";

/**
 * As the parent of all routes it stays mounted from page to page, and the query cache with it.
 */
const RootLayout = () => (
  <AppProviders>
    <Outlet />
  </AppProviders>
);

const SignInRoutes = () => (
  <Suspense fallback={<PageLoading />}>
    <Outlet />
  </Suspense>
);

/** The page stands under the workspace's key: nothing half done in one can be saved in another. */
function SignedInRoutes() {
  const { session } = useAuth();
  return (
    <SignedInShell>
      <Fragment key={session?.organizationId}>
        <Suspense fallback={<PageLoading />}>
          <Outlet />
        </Suspense>
      </Fragment>
    </SignedInShell>
  );
}

/**
 * Without the key React could take two pages for the same `LazyPage` and carry state from one to
 * the other.
 */
const routesOf = (pages: typeof APP_ROUTES): RouteObject[] =>
  pages.map(({ path, module }) => ({ path, element: <LazyPage key={path} module={module} /> }));

/**
 * An error in a signed-in page replaces the shell but keeps the providers; one that reaches the
 * root replaces those too. `*` matches last because it is the least specific, not because of its
 * place.
 */
export const ROUTES: RouteObject[] = [
  {
    element: <RootLayout />,
    errorElement: <RouteErrorPage />,
    children: [
      { element: <SignInRoutes />, children: routesOf(AUTH_ROUTES) },
      { element: <SignedInRoutes />, errorElement: <RouteErrorPage />, children: routesOf(APP_ROUTES) },
      ...LEGACY_REDIRECTS.map(([path, to]) => ({ path, element: <LegacyRedirect to={to} /> })),
      { path: "*", element: <NotFoundPage /> },
    ],
  },
];

/**
 * Creating a browser router starts it at once, whereas `ROUTES` can be imported without that.
 */
export const createAppRouter = () => createBrowserRouter(ROUTES);
