/*
 * Keeps each member's notification settings, answers other code's questions about them, and serves
 * them through the `/me/notifications` routes. The settings come from the schema's defaults until
 * a PUT replaces them. The functions read them at each call, so a change counts from the next
 * check. The mailbox state belongs to the workspace instead, and both the reason for undelivered
 * emails and the `email` part of the response follow from it.
 */
import { z } from "zod";
import type {
  EmailFrequency,
  NotificationCategoryInfo,
  NotificationSettings,
  TestEmailResult,
} from "#core/api/records/notifications.ts";
import { get, post, put } from "#service/kernel/route.ts";
import { defineMemberState } from "#service/kernel/state.ts";
import { defineSwitch } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const ALL_FREQUENCIES: EmailFrequency[] = ["instant", "daily", "weekly", "off"];

/**
 * The email options follow from `essential`: such a category offers only instant emails. The
 * overrides are spread last, so they win over all the values above them.
 */
const createCategory = (
  key: string,
  label: string,
  description: string,
  overrides: Partial<NotificationCategoryInfo> = {},
): NotificationCategoryInfo => ({
  key,
  label,
  description,
  essential: false,
  marketing: false,
  in_app: true,
  email_options: overrides.essential ? ["instant"] : ALL_FREQUENCIES,
  ...overrides,
});

/**
 * The keys must match the `category` values passed to `notify`, because `canShowInApp` finds the
 * essential categories by key.
 */
const CATEGORIES = [
  createCategory("inventory", "Inventory", "SKUs that fall to your low-stock threshold."),
  createCategory("price", "Price", "Price, rank and offer alerts that you set."),
  createCategory("sourcing", "Sourcing", "Price and seller changes for your leads and your stock."),
  createCategory("profitability", "Profitability", "Profit and ROI alerts that you set."),
  createCategory("competitors", "Competitors", "Activity of the sellers you track."),
  createCategory(
    "restrictions",
    "Restrictions",
    "Eligibility alerts that you set, and reminders about your approvals.",
  ),
  createCategory("summary", "Summary", "A regular overview of your business.", { in_app: false }),
  createCategory("account", "Account", "Your connections and what depends on them.", { essential: true }),
  createCategory("security", "Security", "Changes to roles and members, and cancelled authorization links.", {
    essential: true,
  }),
  createCategory("announcements", "Announcements", "Maintenance and changes to the service."),
  createCategory("product_updates", "Product news", "New features and tips.", { marketing: true }),
];

const channelsSchema = z.object({
  email: z.enum(["instant", "daily", "weekly", "off"]),
  in_app: z.boolean(),
  desktop: z.boolean(),
});
/**
 * Each listed field has a default, so parsing an empty object gives complete settings for a new
 * member. Fields that aren't listed are kept, not refused.
 */
const preferencesSchema = z.looseObject({
  categories: z.record(z.string(), channelsSchema).default({}),
  desktop_enabled: z.boolean().default(true),
  desktop_show_details: z.boolean().default(false),
  low_stock_units: z.number().int().min(0).max(100_000).default(10),
});

const getPreferences = defineMemberState("notifications.preferences", () => ({
  value: preferencesSchema.parse({}),
}));

type Member = Parameters<typeof getPreferences>[0];

/** Whether notifications of this category can pop up on the member's desktop. */
export function canPopUp(member: Member, category: string): boolean {
  // The general switch wins: when it's off, the category's own setting no longer matters. A
  // category without an entry counts as on.
  const { desktop_enabled, categories } = getPreferences(member).value;
  return desktop_enabled && (categories[category]?.desktop ?? true);
}

/**
 * Only "off" stops emails. Daily and weekly also return true, and so does a category without an
 * entry.
 */
export const canEmail = (member: Member, category: string): boolean =>
  getPreferences(member).value.categories[category]?.email !== "off";

/**
 * Essential categories show even if the stored setting says no.
 */
export const canShowInApp = (member: Member, category: string): boolean =>
  CATEGORIES.some((it) => it.key === category && it.essential) ||
  (getPreferences(member).value.categories[category]?.in_app ?? true);

export const getLowStockThreshold = (member: Member) => getPreferences(member).value.low_stock_units;

const getMailboxState = defineSwitch("notifications.email", ["usual", "unverified", "bounce", "complaint"]);

/** Returns the reason that emails can't be delivered, or null if they can. */
export function getEmailProblem(workspace: Workspace): string | null {
  const state = getMailboxState(workspace);
  if (state === "usual") return null;
  // A bounce and a complaint share this text, while the settings response tells them apart.
  return state === "unverified" ? "the address isn't verified yet" : "email to the address is paused";
}

function toSettingsResponse(member: Member): NotificationSettings {
  const state = getMailboxState(member.workspace);
  return {
    preferences: getPreferences(member).value,
    categories: CATEGORIES,
    email: {
      address: member.user.email,
      verified: state !== "unverified",
      suppressed: state === "bounce" || state === "complaint" ? state : null,
    },
  };
}

export const notificationSettingsRoutes = [
  get("/me/notifications", "member", toSettingsResponse),
  put("/me/notifications", { permission: "member", audit: false }, (member) => {
    // Replaces all the settings at once and merges nothing from the old ones.
    getPreferences(member).value = member.parseBody(preferencesSchema);
    return toSettingsResponse(member);
  }),
  post(
    "/me/notifications/test-email",
    { permission: "member", audit: false },
    ({ user }): TestEmailResult => ({
      queued: true,
      detail: `A test email is on its way to ${user.email}.`,
    }),
  ),
];
