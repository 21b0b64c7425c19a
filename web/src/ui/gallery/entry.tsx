/*
 * Mounts the gallery in the page's root element, inside the query, router and layout providers.
 * MemoryRouter keeps navigation in memory, so following a link in a specimen leaves the browser's
 * address alone.
 */
import "../styles/app.css";
import "../styles/utilities.css";
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { createRoot } from "react-dom/client";
import { MemoryRouter } from "react-router";
import { LayoutProvider } from "../layout/layout-provider.tsx";
import { initializeAppearance } from "../layout/store.ts";
import { Gallery } from "./gallery.tsx";

// Runs before the first render, so the appearance is set up by the time components draw.
initializeAppearance();
createRoot(document.getElementById("root")!).render(
  <QueryClientProvider client={new QueryClient()}>
    <MemoryRouter>
      <LayoutProvider>
        <Gallery />
      </LayoutProvider>
    </MemoryRouter>
  </QueryClientProvider>,
);
