/*
 * Puts the query cache, the session and the layout around the routed page, and loads the screens
 * beside it later, with nothing shown until then.
 */
import { QueryClientProvider } from "@tanstack/react-query";
import { type ReactNode, useState } from "react";
import { LayoutProvider } from "#ui/layout/layout-provider.tsx";
import { AuthProvider } from "../session/desktop-auth-context.tsx";
import { createQueryClient } from "../session/query-client.ts";
import { LazyPage, lazyModule } from "./lazy-page.tsx";

/** Loads after the first picture. */
const desktopScreens = lazyModule(() => import("./desktop-screens.tsx"));

export function AppProviders({ children }: { children: ReactNode }) {
  // Passed uncalled, so React makes the cache for the first render and keeps it for later ones.
  const [cache] = useState(createQueryClient);
  return (
    <QueryClientProvider client={cache}>
      <AuthProvider>
        <LayoutProvider>{children}</LayoutProvider>
        <LazyPage module={desktopScreens} fallback={null} />
      </AuthProvider>
    </QueryClientProvider>
  );
}
