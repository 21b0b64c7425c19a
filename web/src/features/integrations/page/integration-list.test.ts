/*
 * Tests the pure helpers behind the integrations page: the summary sentence, the order of groups
 * and rows, and the validation and masking of a webhook URL. Inputs are built in place, so nothing
 * is rendered or requested.
 */
import { expect, test } from "vitest";
import type { Integration } from "#core/api/records/integrations.ts";
import { discordWebhookSchema, maskDiscordWebhook } from "../discord-webhook.ts";
import { connectionSummary, groupIntegrations } from "./integration-list.ts";

const createIntegration = (key: string, status: string, category = ""): Integration => ({
  key,
  name: key,
  status,
  category,
  reason: null,
  reason_kind: null,
  connect_url: null,
  capabilities: [],
});

// Discord isn't among the counted integrations, so being connected leaves the first summary empty.
// In the second case, 3 counted minus 1 connected and 1 demo leaves 1 that needs attention.
// "paused" has no label of its own, so both rows of the last case fall into that remainder.
test.each([
  [[createIntegration("discord", "connected")], "Nothing connected yet."],
  [
    [
      createIntegration("google_sheets", "awaiting_credentials"),
      createIntegration("keepa", "demo"),
      createIntegration("amazon_spapi", "connected"),
    ],
    "1 connected · 1 on sample data · 1 needs attention.",
  ],
  [[createIntegration("keepa", "paused"), createIntegration("google_sheets", "paused")], "2 need attention."],
])("summarizes the connections (%#)", (list, summary) => expect(connectionSummary(list)).toBe(summary));

// Amazon comes before Keepa although its status sorts later. In the AI group, "disabled" (7)
// precedes the unlisted "paused" (8). The empty category of `c` becomes "Other".
test("sorts the groups, and the integrations in each group by status", () => {
  const groups = groupIntegrations([
    createIntegration("sample", "demo", "Development"),
    createIntegration("a", "paused", "AI"),
    createIntegration("b", "disabled", "AI"),
    createIntegration("c", "connected"),
    createIntegration("keepa", "connected"),
    createIntegration("discord", "available", "Notifications"),
    createIntegration("amazon_spapi", "available"),
  ]);
  expect(groups.map(({ id, rows }) => [id, ...rows.map(({ key }) => key)].join(" "))).toEqual([
    "data-planes amazon_spapi keepa",
    "cat-notifications discord",
    "cat-ai b a",
    "cat-other c",
    "cat-development sample",
  ]);
});

// The cases cover trimming, an ID that doesn't start with a digit, a bare prefix, and a URL one
// character over the limit of 300.
test.each([
  [" https://discordapp.com/api/webhooks/123456/secret ", "discord.com/api/webhooks/…3456/••••••"],
  ["https://discord.com/api/webhooks/x9", "discord.com/api/webhooks/…/••••••"],
  ["https://discord.com/api/webhooks/", "Paste a Discord webhook URL: https://discord.com/api/webhooks/…"],
  ["https://discord.com/api/webhooks/".padEnd(301, "1"), "300 characters max"],
])("checks and masks a webhook URL (%#)", (webhook_url, shown) => {
  const { data, error } = discordWebhookSchema.safeParse({ webhook_url });
  expect(data ? maskDiscordWebhook(data.webhook_url) : error?.issues[0]?.message).toBe(shown);
});
