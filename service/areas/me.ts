/*
 * Tells the app who is signed in, in which workspace and role, and which layout the user chose,
 * and saves a new choice of layout. Both routes share the preferences state, so a saved layout
 * appears in the next profile.
 */
import { z } from "zod";
import { get, put } from "../kernel/route.ts";
import { workspacesOf } from "../kernel/service.ts";
import { stateOf, type User } from "../kernel/workspace.ts";

/**
 * Kept per user, not per workspace, so the choice applies in each of the user's workspaces. Both
 * fields are null until the first save.
 */
const preferences = stateOf((_: User) => ({
  layout: null as "sleek" | "aura" | null,
  layoutChangedAt: null as string | null,
}));

const interfacePreference = z.object({
  layout: z.enum(["sleek", "aura"]),
  changed_at: z.iso.datetime({ offset: true }),
});

export const meRoutes = [
  get("/me", "viewer", ({ service, user, role, workspace }) => {
    const own = preferences(user);
    const workspaces = workspacesOf(service, user);
    return {
      user_id: user.id,
      email: user.email,
      display_name: user.name,
      organization_id: workspace.id,
      organization_name: workspace.name,
      role,
      organizations: workspaces.map(({ id, name, mode }) => ({ id, name, is_demo: mode === "demo" })),
      demo_workspaces_available: true,
      is_demo_workspace: workspace.mode === "demo",
      demo_mode: workspace.mode === "demo",
      data_mode: workspace.mode,
      data_mode_detail: null,
      missing_amazon_roles: [],
      combined_source_lists: false,
      settings_setup_pending: false,
      auth_mode: service.authMode,
      app_env: "development",
      ui_layout: own.layout,
      ui_layout_changed_at: own.layoutChangedAt,
    };
  }),
  put("/me/interface", "viewer", ({ user, body }) => {
    const { layout, changed_at } = body(interfacePreference);
    // The stored time is the one that the client sent, not the service's own clock.
    Object.assign(preferences(user), { layout, layoutChangedAt: changed_at });
    return { layout, changed_at };
  }),
];
