import type { AlertChannel } from "#core/api/records/alerts.ts";
import { integration } from "#service/areas/integrations/connections.ts";
import { type News, notify } from "#service/areas/notifications/notify.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** Sends an alert through its channels, and gives what went wrong with Discord. */
export function deliver(workspace: Workspace, channels: readonly AlertChannel[], news: News, at: number) {
  if (channels.includes("in_app")) notify(workspace, news, at);
  const isLost = channels.includes("discord") && integration(workspace, "discord").status !== "connected";
  return isLost ? "Discord: no webhook is set up" : null;
}
