import { z } from "zod";
import type { MeRecord } from "#core/api/records/account.ts";
import { amazonProgress } from "#service/areas/integrations/amazon.ts";
import { uuidOf } from "#service/kernel/random.ts";
import { get, patch, post, put } from "#service/kernel/route.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { openWorkspace, workspacesOf } from "#service/kernel/service.ts";
import { switchOf } from "#service/kernel/switches.ts";
import { deletionProgress } from "./deletion.ts";

/** Whether lists show Amazon and Keepa records together. */
const planeLists = switchOf("lists", ["separate", "combined"]);

const interfacePreference = z.object({
  layout: z.enum(["sleek", "aura"]),
  changed_at: z.iso.datetime({ offset: true }),
});
const profile = z.object({ display_name: z.string().trim().min(1).max(80) });

export const meRoutes = [
  get("/me", "member", ({ service, user, role, workspace }): MeRecord => {
    const isDemo = workspace.mode === "demo";
    user.lastWorkspace = workspace.id;
    return {
      user_id: user.id,
      email: user.email,
      display_name: user.name,
      organization_id: workspace.id,
      organization_name: workspace.name,
      role,
      currency: workspace.marketplace.currency,
      organizations: workspacesOf(service, user).map(({ id, name, mode }) => ({
        id,
        name,
        is_demo: mode === "demo",
      })),
      is_demo_workspace: isDemo,
      demo_workspaces_available: true,
      demo_mode: isDemo,
      data_mode: workspace.mode,
      ...amazonProgress(workspace),
      ...deletionProgress(workspace),
      combined_source_lists: planeLists(workspace) === "combined",
      settings_setup_pending: user.isNew,
      auth_mode: service.authMode,
      app_env: "development",
      ui_layout: user.interface.layout,
      ui_layout_changed_at: user.interface.changed_at,
    };
  }),
  patch("/me/profile", { right: "member", audit: "profile.update" }, ({ user, body }) => {
    user.name = body(profile).display_name;
    return { user_id: user.id, email: user.email, display_name: user.name };
  }),
  post("/me/settings-setup", { right: "member", audit: false }, ({ user }) => {
    user.isNew = false;
  }),
  get("/me/interface", "member", ({ user }) => user.interface),
  put("/me/interface", { right: "member", audit: false }, ({ user, body }) => {
    user.interface = body(interfacePreference);
    return user.interface;
  }),
  post("/organizations/demo", { right: "member", audit: false }, ({ service, user }) => {
    const demo =
      workspacesOf(service, user).find(({ mode }) => mode === "demo") ??
      openWorkspace(service, { ...WORKSPACES.demo, sample: "demo", id: uuidOf(`demo of ${user.id}`) });
    if (!demo.members.has(user.id)) demo.members.set(user.id, "owner");
    return { organization_id: demo.id };
  }),
];
