import type { DataPlane } from "./common.ts";

export interface WatchItem {
  id: string;
  asin: string;
  target_buy_cost: number | null;
  note: string | null;
  source: string;
  created_at: string;
  title: string | null;
  image_url: string | null;
  price: number | null;
  last_change: { from_value: number | null; to_value: number | null; at: string } | null;
  eligibility: string | null;
  figures_source: string | null;
  observed_at: string | null;
}

export type WatchItemInput = Pick<WatchItem, "asin" | "target_buy_cost" | "note" | "source">;

export interface Watchlist {
  id: string;
  name: string;
  items: WatchItem[];
}

/** A page's filters kept under a name; the service never looks inside them. */
export interface SavedSearch<Filters = Record<string, unknown>> {
  id: string;
  name: string;
  kind: string;
  filters: Filters;
}

export type SavedEntityType =
  "brand" | "seller" | "asin" | "category" | "search" | "report" | "comparison" | "lead";

export interface SavedItemInput {
  entity_type: SavedEntityType;
  entity_key: string;
  label: string;
  /** Its `source` decides the plane. */
  data: { source?: string } & Record<string, unknown>;
  shared: boolean;
  /** The folder; null for none. */
  workspace_id?: string | null;
}

export interface SavedItem extends SavedItemInput {
  id: string;
  workspace_id: string | null;
  mine: boolean;
  created_at: string;
  notes: string | null;
  /** Set by the page: the plane the item was read from. */
  plane?: DataPlane;
}

export interface SavedItemQuery {
  entity_type?: SavedEntityType | null;
  workspace_id?: string | null;
}

export type SavedItemChanges = Partial<Pick<SavedItem, "workspace_id" | "shared" | "notes">>;

/** A folder of Saved Research. */
export interface SavedFolder {
  id: string;
  name: string;
  description: string | null;
  shared: boolean;
  items: number;
  created_by: string;
}

export type SavedFolderInput = Pick<SavedFolder, "name" | "description" | "shared">;

export interface FolderCount {
  workspace_id: string | null;
  items: number;
  /** Colleagues' own entries, which the reader can't see. */
  others_private: number;
}
