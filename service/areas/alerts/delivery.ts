import type { AlertChannel } from "#core/api/records/alerts.ts";
import { requireIntegration } from "#service/areas/integrations/connections.ts";
import { type NotificationInput, notify } from "#service/areas/notifications/notify.ts";
import { canEmail, getEmailProblem } from "#service/areas/notifications/preferences.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/**
 * Sends an alert through its channels, and returns the error from Discord, if any. If a channel fails, the alert also
 * appears in the app. An email-only alert appears there for members who don't get such emails.
 */
export function deliverAlert(
  workspace: Workspace,
  channels: readonly AlertChannel[],
  notification: NotificationInput,
  now: number,
) {
  const isWebhookMissing =
    channels.includes("discord") && requireIntegration(workspace, "discord").status !== "connected";
  const emailProblem = channels.includes("email") ? getEmailProblem(workspace) : null;
  const lines = [
    notification.body,
    isWebhookMissing && "Not sent to Discord: no webhook is set up.",
    emailProblem && `Not sent by email: ${emailProblem}.`,
  ].filter(Boolean);
  const shouldNotifyAll = channels.includes("in_app") || isWebhookMissing || emailProblem !== null;
  const memberIdsWithoutEmail = [...workspace.members.keys()].filter(
    (id) => !canEmail({ workspace, user: workspace.users.get(id)! }, notification.category),
  );
  if (shouldNotifyAll) notify(workspace, { ...notification, body: lines.join("\n") }, now);
  else if (channels.includes("email") && memberIdsWithoutEmail.length > 0)
    notify(workspace, { ...notification, to: memberIdsWithoutEmail }, now);
  return isWebhookMissing ? "Discord: no webhook is set up" : null;
}
