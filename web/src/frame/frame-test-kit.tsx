/*
 * Renders a part of the frame inside the providers it needs, under a memory router that starts at
 * the given path. Each call builds its own query client, router and auth object, so cached data
 * doesn't carry over from one call to the next. The router and the auth object are returned with
 * the render result, so a test can check navigation and the mocked setOrganization and signOut.
 * Importing this module also replaces the global fetch.
 */
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { render } from "@testing-library/react";
import type { ReactNode } from "react";
import { createMemoryRouter, RouterProvider } from "react-router";
import { vi } from "vitest";
import type { MeRecord } from "#core/api/records/account.ts";
import { AuthContext, type AuthContextValue } from "#core/session/desktop-auth-context.tsx";
import { TooltipProvider } from "#ui/overlay/tooltip.tsx";
import { AssistantProvider } from "./assistant/assistant-state.tsx";
import { CommandPaletteProvider } from "./command-palette/command-palette.tsx";

const ME = {
  user_id: "u1",
  email: "nora@example.com",
  display_name: "Nora Lindqvist",
  organization_id: "w1",
  organization_name: "Harbor Lane",
  role: "owner",
  organizations: [{ id: "w1", name: "Harbor Lane", is_demo: false }],
  is_demo_workspace: false,
  demo_workspaces_available: false,
} as MeRecord;

// Requests that the frame sends automatically never get a response.
vi.stubGlobal("fetch", () => new Promise(() => {}));

interface RenderOptions {
  path?: string;
  me?: Partial<MeRecord>;
  signedIn?: boolean;
}

/** Renders a part of the frame for a signed-in user. */
export function renderFramePart(part: ReactNode, { path = "/", me, signedIn = true }: RenderOptions = {}) {
  // Only the fields listed here exist, in spite of the cast. Overrides in `me` are merged at the
  // top level, so a given organizations array replaces the default one. With signedIn false, `me`
  // is still filled in: just `ready` and `session` change.
  const auth = {
    ready: signedIn,
    session: signedIn ? { organizationId: "w1", email: ME.email } : null,
    me: { ...ME, ...me },
    setOrganization: vi.fn(),
    signOut: vi.fn(),
  } as unknown as AuthContextValue;
  const element = (
    <QueryClientProvider client={new QueryClient()}>
      <AuthContext value={auth}>
        <TooltipProvider>
          <AssistantProvider>
            <CommandPaletteProvider>{part}</CommandPaletteProvider>
          </AssistantProvider>
        </TooltipProvider>
      </AuthContext>
    </QueryClientProvider>
  );
  // The "*" route matches every path, so the part stays rendered wherever a test navigates.
  const router = createMemoryRouter([{ path: "*", element }], { initialEntries: [path] });
  return { ...render(<RouterProvider router={router} />), router, auth };
}
