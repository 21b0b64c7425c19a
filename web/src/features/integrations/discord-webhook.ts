import { z } from "zod";

export const DISCORD_WEBHOOK_PREFIXES = [
  "https://discord.com/api/webhooks/",
  "https://discordapp.com/api/webhooks/",
] as const;

export const discordWebhookSchema = z.object({
  webhook_url: z
    .string()
    .trim()
    .max(300, "300 characters max")
    .refine(
      (url) => DISCORD_WEBHOOK_PREFIXES.some((prefix) => url.startsWith(prefix) && url !== prefix),
      `Paste a Discord webhook URL: ${DISCORD_WEBHOOK_PREFIXES[0]}…`,
    ),
});

/** Shows enough of the URL to recognize the webhook, but not enough to post with it. */
export function maskDiscordWebhook(url: string): string {
  const webhookId = /webhooks\/(\d*)/.exec(url)?.[1] ?? "";
  return `discord.com/api/webhooks/…${webhookId.slice(-4)}/••••••`;
}
