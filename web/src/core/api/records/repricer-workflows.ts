/*
 * Declares the automated workflows of the repricer: a trigger, filters that pick listings and a
 * list of actions. `WorkflowBody` is the part that a stored `Workflow` builds on by adding its ID
 * and run times. A preview gives the match count with a sample, and a run adds the number changed
 * and a log for each SKU.
 */
import type { Decimal } from "./common.ts";

/**
 * `kind` doesn't narrow the other fields, so a "weekly" schedule without `weekdays` compiles. Code
 * that builds a schedule has to make sure that the fields fit the kind.
 */
export interface WorkflowSchedule {
  kind: "once" | "interval" | "daily" | "weekly";
  at?: string | null;
  every_minutes?: Decimal | null;
  /** "HH:MM" in the time zone `timezone`. */
  time_local?: string | null;
  timezone?: string | null;
  /** Only present in old schedules, which have no `time_local`. */
  time_utc?: string | null;
  /** 0 is Monday. */
  weekdays?: number[];
}

/**
 * The types don't tie `schedule` to `type`, so handle null even when the type is "schedule".
 */
export interface WorkflowTrigger {
  type: "schedule" | "new_listing";
  schedule: WorkflowSchedule | null;
}

export interface WorkflowFilters {
  sku_pattern?: string | null;
  fulfillment?: "FBA" | "FBM" | null;
  has_cost?: boolean | null;
  inventory_age_min?: Decimal | null;
  inventory_age_max?: Decimal | null;
  price_min?: string | null;
  price_max?: string | null;
  skus: string[];
  asins: string[];
  tags: string[];
}

/**
 * Narrow on `type` before reading the other fields. These are optional, so a half-filled action
 * such as `{ type: "assign_strategy" }` compiles and must be checked before it is used.
 */
export type WorkflowAction =
  | { type: "assign_strategy"; strategy_id?: string }
  | { type: "enable" }
  | { type: "disable" }
  | { type: "pause"; price?: string | null; minutes?: Decimal | null }
  | { type: "switch_by_age"; buckets?: { min_days: Decimal; strategy_id: string }[] }
  | { type: "set_limits"; min_price?: string | null; max_price?: string | null; map_price?: string | null }
  | { type: "set_hyperdrive"; value?: boolean };

export interface WorkflowBody {
  name: string;
  enabled: boolean;
  trigger: WorkflowTrigger;
  filters: WorkflowFilters;
  actions: WorkflowAction[];
}

/**
 * `enabled` is required in the body, so it is omitted here to be redeclared as optional. Test it
 * with `!== false`, because a truthiness test would show a workflow without the field as off.
 */
export interface Workflow extends Omit<WorkflowBody, "enabled"> {
  id: string;
  /** Enabled if absent. */
  enabled?: boolean;
  last_run_at: string | null;
  next_run_at: string | null;
}

export interface WorkflowRunResult {
  matched: number;
  changed: number;
}

export interface WorkflowRun extends WorkflowRunResult {
  id: string;
  started_at: string;
  trigger: string;
  status: string;
  log: { sku: string; changes: string[]; log: string[] }[];
}

export interface WorkflowPreview {
  matched: number;
  sample: string[];
  /** The highest price among the matching listings. */
  highest_price?: Decimal | null;
}
