import type { Decimal } from "./common.ts";
import type { LeadEligibility, LeadStatus } from "./sourcing.ts";

export interface ChatHistoryEntry {
  role: "user" | "assistant";
  text: string;
  /** The service's signature on a reply. Replies without a signature aren't used as history. */
  signature?: string;
}

export interface ChatQuestion {
  message: string;
  history: ChatHistoryEntry[];
}

export interface AssistantToolUse {
  name: string;
  input?: Record<string, unknown>;
  note?: string;
  ok: boolean;
  /** Whether the result was withheld from the AI. */
  withheld: boolean;
  /** Whether the lookup was only suggested, and not run. */
  proposed: boolean;
}

export interface AssistantSource {
  tool: string;
  label: string;
  as_of: string | null;
  source?: string;
}

export interface AssistantLink {
  href: string;
  label: string;
}

export interface NotSharedItem extends AssistantLink {
  what: string;
}

/** A lookup that the user can run. The page sends it back unchanged. */
export interface ProposedAction {
  token: string;
  label: string;
  [field: string]: unknown;
}

export interface ChatAnswer {
  answer: string;
  answer_signature?: string;
  engine?: string;
  is_demo_data: boolean;
  ungrounded_numbers?: string[];
  policy_notes?: (string | null)[];
  tools_used?: AssistantToolUse[];
  sources?: AssistantSource[] | null;
  links?: AssistantLink[] | null;
  not_shared?: NotSharedItem[] | null;
  proposed_actions?: ProposedAction[] | null;
  disclaimer: string;
}

export interface NlSearchQuery {
  text: string;
  target: string;
}

/** How the service interpreted a plain-English search. */
export interface NlSearchResult {
  interpretation: string[];
  engine: string;
  not_applied?: string[];
  policy_note: string | null;
  leads?: {
    status?: LeadStatus[];
    q?: string;
    tag?: string;
    min_roi?: Decimal | null;
    eligibility?: LeadEligibility | null;
  };
}

export interface AiUsageStatus {
  enabled: boolean;
  model_id: string | null;
  fast_model_id: string | null;
  user_requests_today: number;
  user_daily_limit: number;
  org_spend_month_usd: Decimal;
  org_monthly_budget_usd: Decimal;
  budget_remaining_usd: Decimal;
  allow_spapi_data: boolean;
  allow_keepa_data: boolean;
  notes: string[];
}
