import type { AlertChannel } from "#core/api/records/alerts.ts";
import { integration } from "#service/areas/integrations/connections.ts";
import { type News, notify } from "#service/areas/notifications/notify.ts";
import { emailObstacle, emailsAbout } from "#service/areas/notifications/preferences.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/**
 * Sends an alert through its channels, and returns the error from Discord, if any. If a channel fails, the alert also
 * appears in the app. An email-only alert appears there for members who don't get such emails.
 */
export function deliver(workspace: Workspace, channels: readonly AlertChannel[], news: News, at: number) {
  const hasNoWebhook =
    channels.includes("discord") && integration(workspace, "discord").status !== "connected";
  const emailFailure = channels.includes("email") ? emailObstacle(workspace) : null;
  const lines = [
    news.body,
    hasNoWebhook && "Not sent to Discord: no webhook is set up.",
    emailFailure && `Not sent by email: ${emailFailure}.`,
  ].filter(Boolean);
  const isForAll = channels.includes("in_app") || hasNoWebhook || emailFailure;
  const unmailed = [...workspace.members.keys()].filter(
    (id) => !emailsAbout({ workspace, user: workspace.users.get(id)! }, news.category),
  );
  if (isForAll) notify(workspace, { ...news, body: lines.join("\n") }, at);
  else if (channels.includes("email") && unmailed.length > 0)
    notify(workspace, { ...news, to: unmailed }, at);
  return hasNoWebhook ? "Discord: no webhook is set up" : null;
}
