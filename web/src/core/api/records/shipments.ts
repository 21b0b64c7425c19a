/** Records from Amazon keep Amazon's camel-case names. */

export type UnitOwner = "SELLER" | "AMAZON" | "NONE";
export type ShippingMode = "SPD" | "LTL";
export type BoxContentSource = "BOX_CONTENT_PROVIDED" | "BARCODE_2D";
export type ShipmentDocumentKind = "labels" | "bill-of-lading";
type Measure = number | string | null;

export interface ShipFromAddress {
  name: string;
  companyName?: string | null;
  addressLine1: string;
  addressLine2?: string | null;
  city: string;
  stateOrProvinceCode?: string | null;
  postalCode: string;
  countryCode: string;
  phoneNumber: string;
  email?: string | null;
}

export interface ShipmentContact {
  name: string;
  phoneNumber: string;
  email: string | null;
}

export interface Pallet {
  quantity: number | string;
  length: number | string;
  width: number | string;
  height: number | string;
  weight: number | string;
  stackable: boolean;
}

export interface FreightDetails {
  pallets?: Pallet[] | null;
  freight_class?: string | null;
  declared_value?: Measure;
}

export interface StoredOfferPrice {
  amount: number;
  currency: string;
  observed_at: string;
  source_label: string;
}

export interface ItemPrep {
  prepCategory?: string;
  prepTypes?: string[];
}

export interface CostLotState {
  status: "in_sync" | "missing" | "diverged";
  differences?: string[];
}

export interface PlanItem {
  id: string;
  seller_sku: string;
  asin: string | null;
  fnsku: string | null;
  title: string | null;
  quantity: number;
  /** Only for case packs: the units per case, and the number of cases. */
  units_per_box: number | null;
  boxes: number | null;
  /** The number of units in the saved boxes. */
  packed: number;
  prep_owner: UnitOwner;
  label_owner: UnitOwner;
  prep: ItemPrep | null;
  expiration: string | null;
  unit_cost: number | string | null;
  supplier_id: string | null;
  supplier_name: string | null;
  purchase_date: string | null;
  cost_lot_id: string | null;
  cost_lot: CostLotState | null;
  list_price: StoredOfferPrice | null;
  /** The condition of the seller's own offer, as Amazon writes it, such as "new_new". */
  condition: string | null;
}

export interface BoxSize {
  length?: Measure;
  width?: Measure;
  height?: Measure;
  weight?: Measure;
  dimension_unit?: string | null;
  weight_unit?: string | null;
}

/** A box in the form in which it is saved. */
export interface BoxData extends BoxSize {
  /** The number of units by SKU. */
  contents: Record<string, number>;
}

export interface PlanBox extends BoxData {
  id: string;
  number: number;
  shipment_id: string | null;
  amazon_box_id: string | null;
  /** Only for the seller's own carrier. */
  tracking_id?: string | null;
  content_2d: string | null;
  content_2d_problem: string | null;
  mapping: "interchangeable" | null;
}

interface Amount {
  amount?: number | null;
  code?: string | null;
}

export interface FeeLine {
  description?: string;
  value?: Amount;
}

export interface PricedOption {
  fees?: FeeLine[];
  discounts?: FeeLine[];
  expiration?: string | null;
}

export interface PackingOption extends PricedOption {
  packingOptionId: string;
  groups?: { packingGroupId: string; items: { msku: string; quantity: number }[] }[];
}

export interface PlacementOption extends PricedOption {
  placementOptionId: string;
  shipmentIds?: string[];
}

export interface TransportOption {
  transportationOptionId: string;
  /** Amazon's ID for the shipment. */
  shipmentId: string;
  carrier?: { name?: string | null; alphaCode?: string | null };
  shippingMode: string;
  shippingSolution: string;
  quote?: { cost?: Amount; voidableUntil?: string | null } | null;
  preconditions?: string[];
}

export interface DeliveryWindowOption {
  deliveryWindowOptionId: string;
  startDate: string;
  endDate: string;
  availabilityType: string;
}

export interface InboundShipment {
  id: string;
  amazon_shipment_id: string;
  /** The ID that sellers know, such as "FBA…". */
  confirmation_id: string | null;
  name: string | null;
  status: string | null;
  destination_fc: string | null;
  destination: { city?: string | null } | null;
  carrier: string | null;
  shipping_mode: string | null;
  shipping_solution: string | null;
  quote_amount: number | null;
  quote_currency: string | null;
  transport_option_id: string | null;
  /** The PRO number of the seller's own freight carrier. */
  freight_bill_number?: string | null;
  delivery_window: { startDate?: string; endDate: string } | null;
  delivery_window_options?: DeliveryWindowOption[];
  voidable_until: string | null;
  labels_available: boolean;
  labels_fetched_at: string | null;
  bol_available: boolean;
  bol_fetched_at: string | null;
  shipped_units: number | null;
  received_units: number | null;
  items_observed_at: string | null;
  observed_at: string | null;
}

export interface PlanIssue {
  code: string;
  severity: "error" | "warning";
  message: string;
  sku?: string | null;
  box?: number | null;
}

export interface PlanValidation {
  /** While there are any errors, the plan can't be sent. */
  errors: string[];
  planned_units: number;
  issues: PlanIssue[];
}

export interface AmazonProblem {
  code: string | null;
  message: string;
}

export interface PlanOperation {
  status: string | null;
  name: string | null;
  /** Whether Amazon has accepted the step, but the service hasn't read its result yet. */
  follow_up_pending: boolean;
  problems?: AmazonProblem[];
}

/** Only present while it's unclear whether Amazon has created the plan. */
export interface PlanCreation {
  message: string;
  candidates_checked_at: string | null;
  candidates: { inboundPlanId: string; name: string | null; createdAt: string | null; status: string }[];
}

export interface PlanEvent {
  id: string;
  kind: string;
  message: string | null;
  from_status: string | null;
  to_status: string | null;
  observed_at: string;
  source: string;
}

export interface PrepCoverage {
  marketplace_id: string;
  observed_at: string | null;
  requested: number;
  returned: number;
  missing: string[];
  unknown_category: string[];
  stale: boolean;
}

export interface ShipmentPlan {
  id: string;
  name: string;
  stage: string;
  /** "amazon" means that the plan comes from Seller Central and is read-only. */
  origin: "draft" | "amazon";
  amazon_plan_id: string | null;
  amazon_observed_at: string | null;
  marketplace_id: string;
  ship_from: Partial<ShipFromAddress> | null;
  contact: ShipmentContact | null;
  shipping_mode: ShippingMode | null;
  ready_to_ship: string | null;
  freight?: FreightDetails | null;
  items: PlanItem[];
  boxes: PlanBox[];
  /** The current revision of the boxes. To save boxes, send the revision that the changes are based on. */
  boxes_revision?: number | null;
  editable_items: boolean;
  editable_boxes: boolean;
  locked_reason: string | null;
  validation: PlanValidation;
  operation: PlanOperation;
  creation: PlanCreation | null;
  prep_coverage: PrepCoverage | null;
  packing_options: PackingOption[];
  placement_options: PlacementOption[];
  transport_options: TransportOption[];
  shipments: InboundShipment[];
  box_content_source: BoxContentSource;
  box_mapping_issues?: string[] | null;
  cancellable: boolean;
  cancel_note: string;
  events: PlanEvent[];
  last_error: string | null;
}

export type PlanChanges = Partial<Pick<ShipmentPlan, "name" | "ship_from" | "box_content_source">>;

export type NewPlanItem = Pick<PlanItem, "seller_sku" | "quantity">;

export type PlanItemChanges = Partial<
  Record<"quantity" | "units_per_box" | "boxes", number> &
    Record<
      "prep_owner" | "label_owner" | "unit_cost" | "supplier_id" | "purchase_date" | "expiration",
      string
    > &
    Record<"clear_supplier" | "clear_expiration", true>
>;

export type ShipmentListFilters = Record<"q" | "status" | "mode" | "destination" | "since" | "until", string>;

export interface ShipmentSummary
  extends Pick<ShipmentPlan, "id" | "name" | "stage" | "origin" | "shipping_mode"> {
  sku_count: number;
  box_count: number;
  unit_count: number | null;
  shipment_statuses: string[];
  shipment_ids: string[];
  destinations: string[];
  shipped_units: number | null;
  received_units: number | null;
  updated_at: string;
}

export interface ShipmentList {
  plans: ShipmentSummary[];
  /** The number of matching plans. This can be more than the response contains. */
  total: number;
}

export interface ProductSearchHit {
  seller_sku: string | null;
  asin: string | null;
  fnsku: string | null;
  condition?: string | null;
  title: string | null;
  image_url: string | null;
  matched_on: string;
  fulfillable_qty: number | null;
  inventory_observed_at: string | null;
  list_price: StoredOfferPrice | null;
  needs_listing: boolean;
  listing_url: string | null;
}

export interface CasePackPreview {
  added: number;
  cased_skus: string[];
  removed_boxes: (number | string)[];
  removed_units: number;
  uncased_skus: string[];
}

/** The buy costs that would be added, and the reasons why other products don't get one. */
export interface CostLotsPreview {
  lots: { seller_sku: string; quantity: number; unit_cost: string }[];
  skipped: string[];
}

export interface CostLotsResponse {
  plan: ShipmentPlan;
  skipped?: string[];
}

export type AmazonStep =
  | "create"
  | "create/resolve"
  | "refresh"
  | "prep-details"
  | "packing-options"
  | "packing"
  | "placement-options"
  | "placement"
  | "transport-options"
  | "transport"
  | "delivery-windows"
  | "delivery-window"
  | "labels"
  | "bill-of-lading"
  | "tracking"
  | "cancel";

export interface AmazonStepOutcome {
  /** "done", "unknown" or "in_progress". Any other status is a failure. */
  status: string;
  message: string;
  problems?: AmazonProblem[];
}

export interface AmazonStepResponse {
  plan: ShipmentPlan;
  outcome: AmazonStepOutcome;
}

export interface ShipmentDefaults {
  ship_from: Partial<ShipFromAddress> | null;
  prep_owner: UnitOwner;
  label_owner: UnitOwner;
  box_content_source: BoxContentSource;
  marketplace_id: string | null;
  box_label_page_type: string;
  box: BoxSize | null;
  /** Only present in responses. */
  saved?: boolean;
  updated_at?: string | null;
}

export interface LabelSettings {
  format?: string;
  include_title?: boolean;
  include_expiration?: boolean;
  condition?: string;
  offset_x_mm?: number | string;
  offset_y_mm?: number | string;
  auto_print?: boolean;
  /** Only present in responses. */
  saved?: boolean;
}
