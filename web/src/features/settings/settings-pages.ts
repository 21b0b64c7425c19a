/** The settings pages. Their headers, links and widths come from this list. */

export const SETTINGS_GROUPS = ["Targets & costs", "Features", "Workspace", "Account"] as const;

/**
 * One page as the frame, the navigation and the path lookup see it. `label` and `title` can
 * differ: "/settings/workspace" is "Team & data" in the navigation, but "Workspace" in its header.
 */
export interface SettingsPageEntry {
  /**
   * Has no slash at the end. `settingsPageFor` removes one from the path and then compares
   * exactly, so an entry written with a trailing slash would never be found.
   */
  href: string;
  /** The name in the navigation. */
  label: string;
  /** The title in the page's header. */
  title: string;
  description: string;
  /**
   * The type comes from `SETTINGS_GROUPS`, so a misspelt group doesn't compile.
   */
  group: (typeof SETTINGS_GROUPS)[number];
  /**
   * Widens the frame from 760px to 1120px. It also puts the sections on separate cards, unless the
   * page passes `sheet` itself.
   */
  wide?: boolean;
  /** Only listed for owners and admins. */
  admin?: boolean;
  /** The sections that the navigation links to, with the IDs of their elements. */
  sections?: readonly { id: string; label: string }[];
}

/**
 * Each `href` must be unique, because the lookup returns the first match. Section IDs need to be
 * unique only within their page: "danger" is used by both the workspace and the account page. The
 * frame's test opens each entry and expects its title in the `h1` and an element for each section
 * ID, so a change on a page has to be made here as well.
 */
export const SETTINGS_PAGES: readonly SettingsPageEntry[] = [
  {
    href: "/settings",
    label: "Targets & costs",
    title: "Targets & costs",
    description: "Your targets and costs drive every profit, ROI and Max Cost figure.",
    group: "Targets & costs",
    sections: [
      { id: "targets", label: "Targets" },
      { id: "costs", label: "Costs" },
      { id: "ip-risk", label: "IP risk" },
      { id: "advanced", label: "Advanced" },
    ],
  },
  {
    href: "/settings/sheets",
    label: "Google Sheets export",
    title: "Google Sheets export",
    description: "Where leads go in Google Sheets, and which columns they bring.",
    group: "Features",
  },
  {
    href: "/settings/repricer",
    label: "Repricer",
    title: "Repricer",
    description: "Automatic repricing, connections, cost imports and plan limits for the Repricer.",
    group: "Features",
    wide: true,
  },
  {
    href: "/settings/sku-formats",
    label: "SKU formats",
    title: "SKU formats",
    description:
      "How Zanquill makes a SKU when an offer leaves it blank. Used by New offer and Bulk upload in Listings.",
    group: "Features",
  },
  {
    href: "/settings/keepa-tokens",
    label: "Keepa tokens",
    title: "Keepa tokens",
    description:
      "Today's Keepa token budgets and what used them. The Keepa connection itself is in Integrations.",
    group: "Features",
    wide: true,
  },
  {
    href: "/settings/workspace",
    label: "Team & data",
    title: "Workspace",
    description: "Who can open this workspace, how long data is kept, AI usage, and deleting the workspace.",
    group: "Workspace",
    sections: [
      { id: "members", label: "Team members" },
      { id: "ai-usage", label: "AI usage" },
      { id: "retention", label: "Data retention" },
      { id: "danger", label: "Delete workspace" },
    ],
  },
  {
    href: "/settings/data-sources",
    label: "Data sources",
    title: "Data sources",
    description: "Where every figure in Zanquill comes from, how fresh it is and what it covers.",
    group: "Workspace",
    wide: true,
  },
  {
    href: "/settings/audit-log",
    label: "Audit log",
    title: "Audit log",
    description:
      "Who did what in this workspace, and when. Zanquill records each entry, and nobody can edit one.",
    group: "Workspace",
    wide: true,
    admin: true,
  },
  {
    href: "/settings/account",
    label: "Account & appearance",
    title: "Account",
    description: "Your name, how Zanquill looks, who you're signed in as, and deleting your account.",
    group: "Account",
    sections: [
      { id: "profile", label: "Profile" },
      { id: "appearance", label: "Appearance" },
      { id: "account", label: "Sign-in details" },
      { id: "danger", label: "Delete account" },
    ],
  },
  {
    href: "/settings/notifications",
    label: "Notifications",
    title: "Notifications",
    description:
      "Choose how you hear about alerts, inventory, sourcing and account changes: by email, in the app, or as desktop pop-ups.",
    group: "Account",
  },
  {
    href: "/settings/about",
    label: "About",
    title: "About",
    description: "Which version you're using and how updates work.",
    group: "Account",
  },
];

/**
 * Entries without the `admin` mark are kept for everyone. This filters a list and nothing more:
 * `settingsPageFor` searches all entries, so it finds the audit log whatever the user's role is.
 */
export const visibleSettingsPages = (isAdmin: boolean) =>
  SETTINGS_PAGES.filter(({ admin }) => isAdmin || !admin);

/**
 * Expects a bare path, without query or hash. An unlisted path gives undefined, even below a
 * listed one: "/settings/other" doesn't fall back to "/settings". Callers therefore need their own
 * defaults, as the frame has for the title.
 */
export function settingsPageFor(path: string): SettingsPageEntry | undefined {
  // Removes a single slash at the end, so "/settings/about/" becomes "/settings/about". The root
  // path "/" becomes an empty string, which is falsy, and so counts as the main settings page.
  const href = path.replace(/\/$/, "") || "/settings";
  return SETTINGS_PAGES.find((page) => page.href === href);
}
