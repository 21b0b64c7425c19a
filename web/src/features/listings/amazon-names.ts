/*
 * Turns the codes that Amazon and the service use into text for people: marketplaces, API
 * operations, prep types and categories, and who made a change. The tables are built once when the
 * module loads, and the functions only look codes up in them. Each lookup has a fallback, so a
 * code that isn't in a table still gives usable text rather than an error.
 */
import { capitalize } from "#shared/format.ts";

/**
 * Lets callers pass a field that may be missing without checking it first.
 */
type OptionalCode = string | null | undefined;

/**
 * The key type includes null and undefined, so optional codes can be looked up directly and simply
 * find nothing. Unlike a plain object, a Map also doesn't find inherited names such as
 * "constructor".
 */
const createLabelMap = (labels: Record<string, string>) =>
  new Map<OptionalCode, string>(Object.entries(labels));

/**
 * Keyed by Amazon's marketplace ID. Keep `shop` in lowercase: `getMarketplaceDomain` returns it
 * unchanged as a domain, while `marketplaceName` capitalizes it for display.
 */
const AMAZON_MARKETPLACES = new Map(
  Object.entries({
    ATVPDKIKX0DER: { shop: "amazon.com", country: "US" },
    A2EUQ1WTGCTBG2: { shop: "amazon.ca", country: "Canada" },
    A1AM78C64UM0Y8: { shop: "amazon.com.mx", country: "Mexico" },
    A2Q3Y263D00KWC: { shop: "amazon.com.br", country: "Brazil" },
    A1F83G8C2ARO7P: { shop: "amazon.co.uk", country: "UK" },
    A1PA6795UKMFR9: { shop: "amazon.de", country: "Germany" },
    A13V1IB3VIYZZH: { shop: "amazon.fr", country: "France" },
    APJ6JRA9NG5V4: { shop: "amazon.it", country: "Italy" },
    A1RKKUPIHCS9HS: { shop: "amazon.es", country: "Spain" },
    A1805IZSGTT6HS: { shop: "amazon.nl", country: "Netherlands" },
    A2NODRKZP88ZB9: { shop: "amazon.se", country: "Sweden" },
    A1C3SOZRARQ6R3: { shop: "amazon.pl", country: "Poland" },
    AMEN7PMS3EDWL: { shop: "amazon.com.be", country: "Belgium" },
    A21TJRUUN4KGV: { shop: "amazon.in", country: "India" },
    A39IBJ37TRP1C6: { shop: "amazon.com.au", country: "Australia" },
    A1VC38T7YXB528: { shop: "amazon.co.jp", country: "Japan" },
    A19VAU5U5O7RUS: { shop: "amazon.sg", country: "Singapore" },
    A2VIGQ35RCS4UG: { shop: "amazon.ae", country: "UAE" },
    A17E79C6D8DWNP: { shop: "amazon.sa", country: "Saudi Arabia" },
    A33AVAJ2PDY3EV: { shop: "amazon.com.tr", country: "Turkey" },
    ARBP9OOSHTCHU: { shop: "amazon.eg", country: "Egypt" },
  }),
);

/** Worded to fit inside a sentence. */
const AMAZON_OPERATION_LABELS = createLabelMap({
  createInboundPlan: "plan creation",
  listInboundPlans: "Amazon's list of plans",
  getInboundPlan: "plan read",
  listInboundPlanItems: "plan products",
  generatePackingOptions: "packing options",
  listPackingOptions: "packing options",
  listPackingGroupItems: "packing groups",
  confirmPackingOption: "packing choice",
  setPackingInformation: "box contents",
  generatePlacementOptions: "placement options",
  listPlacementOptions: "placement options",
  confirmPlacementOption: "placement",
  getShipment: "shipment details",
  listShipmentBoxes: "box list",
  listShipmentItems: "shipment products",
  generateTransportationOptions: "transportation options",
  listTransportationOptions: "transportation options",
  confirmTransportationOptions: "transportation",
  generateDeliveryWindowOptions: "delivery windows",
  listDeliveryWindowOptions: "delivery windows",
  confirmDeliveryWindowOptions: "delivery window",
  updateShipmentTrackingDetails: "tracking details",
  getInboundOperationStatus: "status check",
  cancelInboundPlan: "cancellation",
  listPrepDetails: "prep requirements",
  setPrepDetails: "prep change",
  getLabels: "labels",
  getBillOfLading: "bill of lading",
  getShipmentItemsByShipmentId: "check-in counts",
  putListingsItem: "offer",
  getItemOffers: "Buy Box",
  getCatalogItem: "catalog",
  searchCatalogItems: "catalog search",
  getDefinitionsProductType: "product type",
  searchDefinitionsProductTypes: "product type search",
  patchListingsItem: "price change",
  deleteListingsItem: "listing deletion",
  getListingsItem: "listing status",
  searchListingsItems: "listings import",
});

/**
 * Types that aren't listed here are still shown, because `prepTypeLabel` builds words from the
 * code itself.
 */
const PREP_TYPE_LABELS = createLabelMap({
  ITEM_NO_PREP: "No prep",
  ITEM_BLACK_SHRINKWRAP: "Black shrink-wrap",
  ITEM_BLANKSTK: "Blank sticker",
  ITEM_BOXING: "Boxing",
  ITEM_BUBBLEWRAP: "Bubble wrap",
  ITEM_CAP_SEALING: "Cap sealing",
  ITEM_DEBUNDLE: "Debundle",
  ITEM_HANG_GARMENT: "Hang garment",
  ITEM_LABELING: "Labelling",
  ITEM_POLYBAGGING: "Poly bag",
  ITEM_RMOVHANG: "Remove hanger",
  ITEM_SETCREAT: "Set creation",
  ITEM_SETSTK: "Set sticker",
  ITEM_SIOC: "Ships in own container",
  ITEM_SUFFOSTK: "Suffocation sticker",
  ITEM_TAPING: "Taping",
});

/** Returns a name such as "Amazon.de (Germany)". */
export function marketplaceName(id: OptionalCode): string {
  // A missing ID and an ID that isn't in the table get different texts: the first means that the
  // marketplace isn't known, the second that it's one without an entry here.
  if (!id) return "unknown marketplace";
  const marketplace = AMAZON_MARKETPLACES.get(id);
  return marketplace ? `${capitalize(marketplace.shop)} (${marketplace.country})` : "another marketplace";
}

/** Returns a domain such as "amazon.de". By default, unknown marketplaces get the US domain. */
export const getMarketplaceDomain = (id: OptionalCode, fallback = "amazon.com") =>
  AMAZON_MARKETPLACES.get(id ?? "")?.shop ?? fallback;

/**
 * The fallback is worded like the labels, so it also fits inside a sentence when the operation is
 * missing or has no label.
 */
export const operationLabel = (operation: OptionalCode) =>
  AMAZON_OPERATION_LABELS.get(operation) ?? "last step";

/** Returns who made a recorded change. */
export function actorLabel(actor: OptionalCode): string {
  // The order of these checks matters: the exact names come first, then everything without the
  // "amazon:" prefix is returned as it is, and a missing actor becomes an empty string.
  if (actor === "user") return "You";
  if (actor === "zanquill") return "Zanquill";
  if (!actor?.startsWith("amazon:")) return actor ?? "";
  // What follows the prefix is an operation name, so "amazon:putListingsItem" gives "Amazon ·
  // offer". An operation without a label gives just "Amazon", so that its raw code isn't shown.
  const operation = AMAZON_OPERATION_LABELS.get(actor.slice("amazon:".length));
  return operation ? `Amazon · ${operation}` : "Amazon";
}

/** Converts one of Amazon's codes to lowercase words. */
export const toLowercaseWords = (code: string) =>
  code
    .replace(/^ITEM_/, "")
    .replaceAll("_", " ")
    .toLowerCase();

/**
 * A type without a label loses its "ITEM_" prefix and its underscores: "ITEM_EXTRA_WRAP" would
 * become "extra wrap". Such text is all lowercase, unlike the labels in the table.
 */
export const prepTypeLabel = (type: string) => PREP_TYPE_LABELS.get(type) ?? toLowercaseWords(type);

/**
 * A null, undefined or empty category becomes "unknown". Other categories are only lowercased, so
 * underscores in them stay.
 */
export const prepCategoryLabel = (category: OptionalCode) =>
  category === "FC_PROVIDED" ? "Amazon decides" : (category || "unknown").toLowerCase();
