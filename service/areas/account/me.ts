/*
 * Tells the client who is signed in, in which workspace and with which role, and saves the user's
 * name and interface choices. GET /me gathers its answer from the user, the workspace, the
 * service, and the progress that the Amazon and deletion code keep. The other routes change the
 * user's record, which the next GET /me reads, or find the user's demo workspace.
 */
import { z } from "zod";
import type { MeRecord } from "#core/api/records/account.ts";
import { getAmazonProgress } from "#service/areas/integrations/amazon.ts";
import { createUuid } from "#service/kernel/random.ts";
import { get, patch, post, put } from "#service/kernel/route.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { getUserWorkspaces, openWorkspace } from "#service/kernel/service.ts";
import { defineSwitch } from "#service/kernel/switches.ts";
import { getDeletionProgress } from "./deletion.ts";

/** Whether lists show Amazon and Keepa records together. */
const getListMode = defineSwitch("lists", ["separate", "combined"]);

/**
 * The time may carry an offset such as +02:00, not just Z.
 */
const interfaceSchema = z.object({
  layout: z.enum(["sleek", "aura"]),
  changed_at: z.iso.datetime({ offset: true }),
});
/**
 * Trimming comes before the length check, so a name of nothing but spaces is rejected as empty.
 */
const profileSchema = z.object({ display_name: z.string().trim().min(1).max(80) });

export const meRoutes = [
  get("/me", "member", ({ service, user, role, workspace }): MeRecord => {
    const isDemo = workspace.mode === "demo";
    // Reading has a side effect: the service remembers the workspace that the user looked at last.
    user.lastWorkspace = workspace.id;
    // The deletion progress is an empty object until a deletion stops partway, so
    // workspace_deletion is normally absent from the answer.
    return {
      user_id: user.id,
      email: user.email,
      display_name: user.name,
      organization_id: workspace.id,
      organization_name: workspace.name,
      role,
      currency: workspace.marketplace.currency,
      organizations: getUserWorkspaces(service, user).map(({ id, name, mode }) => ({
        id,
        name,
        is_demo: mode === "demo",
      })),
      is_demo_workspace: isDemo,
      demo_workspaces_available: true,
      demo_mode: isDemo,
      data_mode: workspace.mode,
      ...getAmazonProgress(workspace),
      ...getDeletionProgress(workspace),
      combined_source_lists: getListMode(workspace) === "combined",
      settings_setup_pending: user.isNew,
      auth_mode: service.authMode,
      app_env: "development",
      ui_layout: user.interface.layout,
      ui_layout_changed_at: user.interface.changed_at,
    };
  }),
  patch("/me/profile", { permission: "member", audit: "profile.update" }, ({ user, parseBody }) => {
    user.name = parseBody(profileSchema).display_name;
    return { user_id: user.id, email: user.email, display_name: user.name };
  }),
  post("/me/settings-setup", { permission: "member", audit: false }, ({ user }) => {
    // From now on, GET /me reports settings_setup_pending as false.
    user.isNew = false;
  }),
  get("/me/interface", "member", ({ user }) => user.interface),
  put("/me/interface", { permission: "member", audit: false }, ({ user, parseBody }) => {
    // The new value replaces the whole object, so layout and changed_at can't come from different
    // requests.
    user.interface = parseBody(interfaceSchema);
    return user.interface;
  }),
  post("/organizations/demo", { permission: "member", audit: false }, ({ service, user }) => {
    // A repeated request returns the demo workspace that the user already has, and opens one only
    // if there is none.
    const demoWorkspace =
      getUserWorkspaces(service, user).find(({ mode }) => mode === "demo") ??
      openWorkspace(service, { ...WORKSPACES.demo, sample: "demo", id: createUuid(`demo of ${user.id}`) });
    // Someone who is already a member keeps their role.
    if (!demoWorkspace.members.has(user.id)) demoWorkspace.members.set(user.id, "owner");
    return { organization_id: demoWorkspace.id };
  }),
];
