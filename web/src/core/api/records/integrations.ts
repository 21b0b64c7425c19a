export interface Integration {
  key: string;
  name: string;
  status: string;
  reason: string | null;
  reason_kind: string | null;
  /** The URL that starts the authorization. Null if there is nothing to connect. */
  connect_url: string | null;
  capabilities: string[];
  category?: string;
}

export interface AuthorizeLink {
  authorize_url: string;
}

export interface IntegrationCompletion {
  activation?: string;
  /** Some providers respond with other fields instead of `activation`. */
  [other: string]: unknown;
}

export interface SpapiCheckReport {
  checked_at?: string | null;
  /** Whether the check used Amazon's test environment. */
  sandbox?: boolean;
  status?: string;
  ready?: boolean;
  detail: string | null;
  checks?: ({
    key: string;
    label: string;
    required: boolean;
    ok: boolean;
    operation: string;
    role: string;
    detail: string;
  } | null)[];
  missing_roles?: string[];
}

export interface SpapiCheck {
  report?: SpapiCheckReport | null;
}

export interface SheetsTarget {
  id: string;
  name: string;
  sheet_name: string;
  scope: "workspace" | "personal";
  url: string;
  last_synced_at: string | null;
  mine: boolean;
}

export interface SheetsTargetInput {
  name: string;
  mode: "create" | "existing";
  spreadsheet: string | null;
  sheet_name: string;
  scope: SheetsTarget["scope"];
}

export interface SheetsSyncResult {
  updated: number;
  appended: number;
  /** The number of leads that were left out because another lead for the same product was already sent. */
  collapsed: number;
  not_found: number;
  url: string;
}

export interface SellerMarketplace {
  marketplace_id: string | null;
  name: string | null;
  country: string | null;
  currency: string | null;
  participating?: boolean;
  has_suspended_listings: boolean;
}
