import type { DataPlane } from "./common.ts";

export interface Notification {
  id: string;
  title: string;
  body: string | null;
  category: string;
  severity?: "critical" | "warning" | "info";
  created_at: string;
  read_at: string | null;
  link: string | null;
  payload?: {
    source?: string;
    competitor_id?: string;
    seller_id?: string;
    seller_name?: string;
    [fact: string]: unknown;
  };
  /** Whether to show the notification on the desktop. */
  desktop?: boolean;
  /** Set by the page: the data plane that the notification was read from. */
  plane?: DataPlane;
}

export interface NotificationQuery {
  unread_only?: boolean;
  group?: string;
  cursor?: string | null;
}

export interface NotificationPage {
  items: Notification[];
  next_cursor?: string | null;
  unread: number;
}

export interface NotificationCount {
  total: number;
  unread: number;
}

export interface NotificationSummary {
  all?: NotificationCount;
  groups?: Partial<Record<"deals" | "tracking" | "alerts" | "account" | "updates", NotificationCount>>;
}

export type EmailFrequency = "instant" | "daily" | "weekly" | "off";

export interface CategoryChannels {
  email: EmailFrequency;
  in_app: boolean;
  desktop: boolean;
}

export interface NotificationPreferences {
  categories?: Record<string, CategoryChannels>;
  desktop_enabled: boolean;
  desktop_show_details: boolean;
  low_stock_units: number;
  /** Other settings are sent back unchanged. */
  [field: string]: unknown;
}

export interface NotificationCategoryInfo {
  key: string;
  label: string;
  description: string;
  /** Whether the category can't be turned off. */
  essential: boolean;
  marketing: boolean;
  email_options: EmailFrequency[];
  in_app: boolean;
}

export interface NotificationEmailStatus {
  address: string;
  verified: boolean;
  /** Why emails to this address are paused: "complaint", or any other value for a bounce. */
  suppressed?: string | null;
}

export interface NotificationSettings {
  preferences: NotificationPreferences;
  categories: NotificationCategoryInfo[];
  email: NotificationEmailStatus;
}

export interface TestEmailResult {
  queued: boolean;
  detail: string;
}
