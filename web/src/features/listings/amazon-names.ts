type Key = string | null | undefined;

const table = (labels: Record<string, string>) => new Map<Key, string>(Object.entries(labels));

const AMAZON_MARKETPLACE_NAMES = table({
  ATVPDKIKX0DER: "Amazon.com (US)",
  A2EUQ1WTGCTBG2: "Amazon.ca (Canada)",
  A1AM78C64UM0Y8: "Amazon.com.mx (Mexico)",
  A2Q3Y263D00KWC: "Amazon.com.br (Brazil)",
  A1F83G8C2ARO7P: "Amazon.co.uk (UK)",
  A1PA6795UKMFR9: "Amazon.de (Germany)",
  A13V1IB3VIYZZH: "Amazon.fr (France)",
  APJ6JRA9NG5V4: "Amazon.it (Italy)",
  A1RKKUPIHCS9HS: "Amazon.es (Spain)",
  A1805IZSGTT6HS: "Amazon.nl (Netherlands)",
  A2NODRKZP88ZB9: "Amazon.se (Sweden)",
  A1C3SOZRARQ6R3: "Amazon.pl (Poland)",
  AMEN7PMS3EDWL: "Amazon.com.be (Belgium)",
  A21TJRUUN4KGV: "Amazon.in (India)",
  A39IBJ37TRP1C6: "Amazon.com.au (Australia)",
  A1VC38T7YXB528: "Amazon.co.jp (Japan)",
  A19VAU5U5O7RUS: "Amazon.sg (Singapore)",
  A2VIGQ35RCS4UG: "Amazon.ae (UAE)",
  A17E79C6D8DWNP: "Amazon.sa (Saudi Arabia)",
  A33AVAJ2PDY3EV: "Amazon.com.tr (Turkey)",
  ARBP9OOSHTCHU: "Amazon.eg (Egypt)",
});

/** Worded to stand inside a sentence. */
const AMAZON_OPERATION_LABELS = table({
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

const PREP_TYPE_LABELS = table({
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

export const marketplaceName = (id: Key) =>
  id ? (AMAZON_MARKETPLACE_NAMES.get(id) ?? "another marketplace") : "unknown marketplace";

export const operationLabel = (operation: Key) => AMAZON_OPERATION_LABELS.get(operation) ?? "last step";

/** Who made a recorded change. */
export function actorLabel(actor: Key): string {
  if (actor === "user") return "You";
  if (actor === "zanquill") return "Zanquill";
  if (!actor?.startsWith("amazon:")) return actor ?? "";
  const operation = AMAZON_OPERATION_LABELS.get(actor.slice("amazon:".length));
  return operation ? `Amazon · ${operation}` : "Amazon";
}

/** One of Amazon's codes in lower-case words. */
export const codeWords = (code: string) =>
  code
    .replace(/^ITEM_/, "")
    .replaceAll("_", " ")
    .toLowerCase();

export const prepTypeLabel = (type: string) => PREP_TYPE_LABELS.get(type) ?? codeWords(type);

export const prepCategoryLabel = (category: Key) =>
  category === "FC_PROVIDED" ? "Amazon decides" : (category || "unknown").toLowerCase();
