import { z } from "zod";
import type {
  EmailFrequency,
  NotificationCategoryInfo,
  NotificationSettings,
  TestEmailResult,
} from "#core/api/records/notifications.ts";
import { get, post, put } from "#service/kernel/route.ts";
import { memberStateOf } from "#service/kernel/state.ts";
import { switchOf } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const ALL: EmailFrequency[] = ["instant", "daily", "weekly", "off"];

const category = (
  key: string,
  label: string,
  description: string,
  special: Partial<NotificationCategoryInfo> = {},
): NotificationCategoryInfo => ({
  key,
  label,
  description,
  essential: false,
  marketing: false,
  in_app: true,
  email_options: special.essential ? ["instant"] : ALL,
  ...special,
});

const CATEGORIES = [
  category("inventory", "Inventory", "SKUs that fall to your low-stock threshold."),
  category("price", "Price", "Price, rank and offer alerts that you set."),
  category("sourcing", "Sourcing", "Price and seller changes for your leads and your stock."),
  category("profitability", "Profitability", "Profit and ROI alerts that you set."),
  category("competitors", "Competitors", "Activity of the sellers you track."),
  category(
    "restrictions",
    "Restrictions",
    "Eligibility alerts that you set, and reminders about your approvals.",
  ),
  category("summary", "Summary", "A regular overview of your business.", { in_app: false }),
  category("account", "Account", "Your connections and what depends on them.", { essential: true }),
  category("security", "Security", "Changes to roles and members, and cancelled authorization links.", {
    essential: true,
  }),
  category("announcements", "Announcements", "Maintenance and changes to the service."),
  category("product_updates", "Product news", "New features and tips.", { marketing: true }),
];

const channels = z.object({
  email: z.enum(["instant", "daily", "weekly", "off"]),
  in_app: z.boolean(),
  desktop: z.boolean(),
});
const schema = z.looseObject({
  categories: z.record(z.string(), channels).default({}),
  desktop_enabled: z.boolean().default(true),
  desktop_show_details: z.boolean().default(false),
  low_stock_units: z.number().int().min(0).max(100_000).default(10),
});

const preferences = memberStateOf("notifications.preferences", () => ({ value: schema.parse({}) }));

/** Whether notifications of this category can pop up on the member's desktop. */
export function popsUp(member: Parameters<typeof preferences>[0], key: string): boolean {
  const { desktop_enabled, categories } = preferences(member).value;
  return desktop_enabled && (categories[key]?.desktop ?? true);
}

export const emailsAbout = (member: Parameters<typeof preferences>[0], key: string): boolean =>
  preferences(member).value.categories[key]?.email !== "off";

export const showsInApp = (member: Parameters<typeof preferences>[0], key: string): boolean =>
  CATEGORIES.some((it) => it.key === key && it.essential) ||
  (preferences(member).value.categories[key]?.in_app ?? true);

export const lowStockUnits = (member: Parameters<typeof preferences>[0]) =>
  preferences(member).value.low_stock_units;

const mailbox = switchOf("notifications.email", ["usual", "unverified", "bounce", "complaint"]);

/** Returns the reason that emails can't be delivered, or null if they can. */
export function emailObstacle(workspace: Workspace): string | null {
  const state = mailbox(workspace);
  if (state === "usual") return null;
  return state === "unverified" ? "the address isn't verified yet" : "email to the address is paused";
}

function answer(member: Parameters<typeof preferences>[0]): NotificationSettings {
  const state = mailbox(member.workspace);
  return {
    preferences: preferences(member).value,
    categories: CATEGORIES,
    email: {
      address: member.user.email,
      verified: state !== "unverified",
      suppressed: state === "bounce" || state === "complaint" ? state : null,
    },
  };
}

export const notificationSettingsRoutes = [
  get("/me/notifications", "member", answer),
  put("/me/notifications", { right: "member", audit: false }, (member) => {
    preferences(member).value = member.body(schema);
    return answer(member);
  }),
  post(
    "/me/notifications/test-email",
    { right: "member", audit: false },
    ({ user }): TestEmailResult => ({
      queued: true,
      detail: `A test email is on its way to ${user.email}.`,
    }),
  ),
];
