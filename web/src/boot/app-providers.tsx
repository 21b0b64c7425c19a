/*
 * Wraps the application in the query cache, the session and the layout, from the outside in. The
 * desktop screens sit beside the page: they are inside the session but outside the layout, with no
 * fallback to show.
 */
import { type QueryClient, QueryClientProvider } from "@tanstack/react-query";
import type { ReactNode } from "react";
import { AuthProvider } from "#core/session/desktop-auth-context.tsx";
import { LayoutProvider } from "#ui/layout/layout-provider.tsx";
import { createLazyModule, LazyPage } from "./lazy-page.tsx";

/** Loads after the first render. */
const desktopScreens = createLazyModule(() => import("./desktop-screens.tsx"));

export function AppProviders({ cache, children }: { cache: QueryClient; children: ReactNode }) {
  return (
    <QueryClientProvider client={cache}>
      <AuthProvider>
        <LayoutProvider>{children}</LayoutProvider>
        <LazyPage module={desktopScreens} fallback={null} />
      </AuthProvider>
    </QueryClientProvider>
  );
}
